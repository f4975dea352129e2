/** In ms. A second tap that comes sooner is one by mistake. */
const DOUBLE_TAP = 500;

/**
 * Keeps the second of two quick taps from what the first one opens. Until that covers what was tapped,
 * it would open it twice, and from then on it would close it by its backdrop.
 *
 * @returns what to call when it is covered.
 */
export function holdTaps(): () => void {
  let isCovered = false;
  const hold = (event: Event) => {
    if (!event.isTrusted || (isCovered && !isBackdrop(event))) return;
    event.stopImmediatePropagation();
    event.preventDefault();
  };
  document.addEventListener('click', hold, { capture: true });
  setTimeout(() => document.removeEventListener('click', hold, { capture: true }), DOUBLE_TAP);
  return () => (isCovered = true);
}

/** Dialogs have one, too, but stay open when it is tapped. */
function isBackdrop(event: Event): boolean {
  return (event.composedPath()[0] as Element).matches('ion-backdrop:not(ion-alert > *)');
}
