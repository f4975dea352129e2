import type { OverlayEventDetail } from '@ionic/core';
import type { Turns } from '../../models/turns';
import { wait } from '../../models/wait';

/**
 * What a page was opened in: a modal, a popover or the lock screen. A page that answers says with
 * what: `readonly overlay = inject<Overlay<string>>(Overlay)`.
 */
export abstract class Overlay<Answer = unknown> {
  /** Ends when its pages are destroyed, or when it turned out that it may not close. */
  abstract dismiss(answer?: Answer, role?: string): Promise<void>;
}

/** One of Ionic's. */
export type IonicOverlay = Pick<
  HTMLIonModalElement,
  'present' | 'dismiss' | 'onWillDismiss' | 'onDidDismiss'
>;

/** Something that lies over the pages, from the call that opens it until it is gone. */
export class OpenOverlay<Answer = unknown> extends Overlay<Answer> {
  /** Ends when it begins to close, with what it was dismissed with. */
  readonly closing: Promise<OverlayEventDetail<Answer>>;

  /** The same when it is gone. */
  readonly closed: Promise<OverlayEventDetail<Answer>>;

  /** Ends when it is on screen, without one if it was dismissed before. */
  readonly opened: Promise<IonicOverlay | undefined>;

  private dismissal?: OverlayEventDetail<Answer>;

  /** Waits for its turn, makes the overlay and shows it. */
  constructor(turns: Turns, create: (self: Overlay) => Promise<IonicOverlay>) {
    super();
    let leave: (dismissal: OverlayEventDetail<Answer>) => void;
    let end: typeof leave;
    this.closing = new Promise((resolve) => (leave = resolve));
    const gone = new Promise<OverlayEventDetail<Answer>>((resolve) => (end = resolve));
    const open = async () => {
      if (this.dismissal) {
        leave(this.dismissal);
        end(this.dismissal);
        return undefined;
      }
      const overlay = await create(this);
      void overlay.onDidDismiss<Answer>().then(end);
      void overlay.onWillDismiss<Answer>().then(leave);
      void this.closing.then(() => turns.take(() => gone));
      await overlay.present();
      // Told to close on its way in, it is gone before the next one's turn.
      await this.followDismissal(overlay);
      return overlay;
    };
    // By the next task, one that was just told to close has begun to, and goes first.
    const nextTask = wait(0);
    this.opened = nextTask.then(() => turns.take(open));
    this.closed = this.opened.then(() => gone);
  }

  /** One that is not on screen yet never gets there. */
  override async dismiss(answer?: Answer, role?: string): Promise<void> {
    this.dismissal = { data: answer, role };
    const overlay = await this.opened;
    if (overlay) await this.followDismissal(overlay);
  }

  private async followDismissal(overlay: IonicOverlay): Promise<void> {
    if (this.dismissal) await overlay.dismiss(this.dismissal.data, this.dismissal.role);
  }
}
