/** How `FinishModalPage` is opened: only its button closes it. */
export const FINISH_MODAL = { backdropDismiss: false, cssClass: 'finish-modal' };
