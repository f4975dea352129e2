const ADDRESS = /[\w/:-]+(?:\.[\w/:-]+)+/g;

/** Makes bare web addresses links. Full ones become links by themselves. */
export function linkifyTerms(terms: string): string {
  return terms.replace(ADDRESS, (address) =>
    /^(http|www\.)/.test(address) || address.length <= 3 || !/\.[a-z]/i.test(address)
      ? address
      : linkifyUrl(address),
  );
}

function linkifyUrl(address: string): string {
  return `[${address}](https://${address})`;
}

/** Makes the terms of a brand a text that markdown shows well. */
export function toMarkdown(terms: string): string {
  return linkifyTerms(terms)
    .replace('Terms and Conditions', '')
    .replaceAll('\n•', '')
    .replaceAll('*', '&ast;')
    .replaceAll(' '.repeat(5), '');
}
