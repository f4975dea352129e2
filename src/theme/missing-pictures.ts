/** A picture that can't be loaded leaves its place blank, unless it has a text to show there. */
export function hideMissingPictures(): void {
  const show = ({ target, type }: Event) => {
    if (target instanceof HTMLImageElement && !target.alt)
      target.style.visibility = type === 'error' ? 'hidden' : '';
  };
  for (const type of ['error', 'load']) document.addEventListener(type, show, { capture: true });
}
