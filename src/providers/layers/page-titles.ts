const TITLES = 'ion-title, h1, h2';

/**
 * Tells screen readers the names of pages, which Ionic draws as plain text: they are headings, and
 * name the modal that a page stands in.
 */
export function announceTitles(): void {
  const announce = ({ target }: Event) => {
    const page = target as Element;
    for (const title of page.querySelectorAll('ion-title')) {
      title.setAttribute('role', 'heading');
      title.setAttribute('aria-level', '1');
    }
    const dialog = page.closest('ion-modal')?.shadowRoot?.querySelector('[role=dialog]');
    if (dialog) nameByTitle(dialog, page);
  };
  document.addEventListener('ionViewWillEnter', announce, { capture: true });
}

/** Names a dialog after the page in it. */
export function nameByTitle(dialog: Element, page = dialog): void {
  const title = page.querySelector(TITLES);
  if (title) dialog.ariaLabelledByElements = [title];
}

/** The first title that shows within a page or layer, made able to take the focus. */
export function titleOf(element: Element): HTMLElement | undefined {
  const titles = [...element.querySelectorAll<HTMLElement>(TITLES)];
  const title = titles.find((title) => title.getClientRects().length);
  title?.setAttribute('tabindex', '-1');
  return title;
}
