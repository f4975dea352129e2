/** Hands a file over to the browser, which saves it as any download. */
export function saveFile(file: Blob, name: string): void {
  const href = URL.createObjectURL(file);
  Object.assign(document.createElement('a'), { href, download: name }).click();
  // Some engines read the file a while after the click.
  setTimeout(() => URL.revokeObjectURL(href), 60_000);
}
