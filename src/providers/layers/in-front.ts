/**
 * Whether an element is on screen, and neither another page nor a modal, a sheet or the lock screen
 * lies over it or is about to.
 */
export function isInFront(element: Element): boolean {
  return element.getClientRects().length > 0 && !element.closest('[inert]');
}
