/**
 * A picture that can't be loaded leaves its place blank, or its text there: no sign of something
 * broken. It is asked for again once there is a connection.
 */
export function hideMissingPictures(): void {
  const missing = new WeakMap<HTMLImageElement, string>();

  document.addEventListener(
    'error',
    ({ target }) => {
      if (!(target instanceof HTMLImageElement) || !target.hasAttribute('src')) return;
      missing.set(target, target.src);
      // Without an address, only the text is left.
      if (target.alt) target.removeAttribute('src');
      else target.style.visibility = 'hidden';
    },
    { capture: true },
  );
  document.addEventListener(
    'load',
    ({ target }) => {
      if (target instanceof HTMLImageElement && missing.delete(target))
        target.style.visibility = '';
    },
    { capture: true },
  );
  addEventListener('online', () => {
    for (const picture of document.images) {
      const address = missing.get(picture);
      if (address && [address, ''].includes(picture.src)) picture.src = address;
    }
  });
}
