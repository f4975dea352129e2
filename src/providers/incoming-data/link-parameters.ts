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
