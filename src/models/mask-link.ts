/** Hides the secrets of a link that is logged. */
export function maskLink(url: string): string {
  return url.replace(/([?&#](?:secret|otp|code|email)=)[^&#]*/gi, '$1[...]');
}
