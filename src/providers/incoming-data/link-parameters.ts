/** Lets an amount have a comma, as some write it, where payment links have a point. */
export function sanitizeUri(text: string): string {
  return text.replace(/[?&]amount=\d+(?:[,.]\d+)?/i, (parameter) => parameter.replace(',', '.'));
}

/** Null if the link has no such parameter, and empty if that has no value. */
export function getParameterByName(name: string, link: string): string | null {
  const [found, value = ''] = new RegExp(`[?&]${name}(?:=([^&#]*)|&|#|$)`).exec(link) ?? [];
  return found === undefined ? null : decode(value.replaceAll('+', ' '));
}

/** Anyone can make a link that is no sound code. It is taken as it stands. */
export function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** What a payment link of Ethereum asks for. Numbers are in wei, as texts. */
export function readEthereumUri(uri: string): {
  address: string;
  amount?: string;
  gasPrice?: string;
} {
  const numberOf = (name: string) =>
    new RegExp(`[?&](?:${name})=(\\d+(?:[,.]\\d+)?)`, 'i').exec(uri)?.[1];
  return {
    address: uri.replace(/^ethereum:\/*/i, '').replace(/[?&].*$/s, ''),
    amount: numberOf('value|amount'),
    gasPrice: numberOf('gasPrice'),
  };
}
