/** In ms. A second tap that comes sooner is one by mistake. */
const DOUBLE_TAP = 500;

/** The latest tap. */
let tap: { layer: EventTarget | undefined; time: number } | undefined;
document.addEventListener(
  'click',
  (event) => {
    if (event.isTrusted) tap = { layer: layerOf(event), time: performance.now() };
  },
  { capture: true },
);

/**
 * Keeps the second of two quick taps from what the first one opens. Until that covers what was tapped,
 * it would open it twice, and from then on it would close it by its backdrop. Taps elsewhere count, as
 * in a message that lies on top while something opens beneath.
 *
 * @returns what to call when it is covered.
 */
export function holdTaps(): () => void {
  const first = tap && performance.now() - tap.time < DOUBLE_TAP ? tap : undefined;
  let isCovered = false;
  const hold = (event: Event) => {
    const isSecond = isCovered ? isBackdrop(event) : first && layerOf(event) === first.layer;
    if (!event.isTrusted || !isSecond) return;
    event.stopImmediatePropagation();
    event.preventDefault();
  };
  document.addEventListener('click', hold, { capture: true });
  setTimeout(() => document.removeEventListener('click', hold, { capture: true }), DOUBLE_TAP);
  return () => (isCovered = true);
}

/** The pages, or what lies over them: a child of `ion-app`. */
function layerOf(event: Event): EventTarget | undefined {
  return event
    .composedPath()
    .find((element) => (element as Partial<Element>).parentElement?.localName === 'ion-app');
}

/** Whether a tap hits a backdrop. That of a dialog doesn't count: it closes nothing. */
function isBackdrop(event: Event): boolean {
  return (event.composedPath()[0] as Element).matches('ion-backdrop:not(ion-alert > *)');
}
