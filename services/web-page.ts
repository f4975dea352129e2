/** @param content is markup. */
export function webPage(title: string, content: string): string {
  // Title and content go in as they are, the title in two places. Text that may hold markup has to
  // pass through escapeMarkup first.
  return `<!doctype html>
<html lang="en">
  <meta charset="utf-8">
  <meta name="viewport" content="width=device-width">
  <link rel="icon" href="data:,">
  <title>${title}</title>
  <style>
    html { font: 1rem/1.5 system-ui; color-scheme: light dark; accent-color: #fac239; }
    body { max-width: 28rem; margin: 2rem auto; padding: 0 1rem; }
    label { display: grid; grid-template-columns: 5.5rem 1fr auto; gap: .5rem; align-items: center; margin: .75rem 0; }
    input, select, button { min-width: 0; padding: .5rem .75rem; border: 1px solid #8888; border-radius: .5rem; font: inherit; }
    form > button { width: 100%; background: #fac239; color: #161a2e; }
  </style>
  <h1>${title}</h1>
  ${content}
</html>`;
}

export function escapeMarkup(text: string): string {
  // Works in text and in quoted attributes: < has code 60 and becomes a reference to 60. A single
  // pass doesn't escape the ampersands that it adds itself.
  return text.replace(/[&<>"']/g, (letter) => `&#${letter.charCodeAt(0)};`);
}
