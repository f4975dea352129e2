/** Links that open the app, on phones and desktops. */
export const URL_SCHEMES = ['fernwick', 'bitcoin', 'bitcoincash', 'norvane', 'ethereum'];

/** Finds such a link among the arguments of a program. */
export function linkIn(argv: readonly string[]): string | undefined {
  return argv.find((arg) =>
    URL_SCHEMES.some((scheme) => arg.toLowerCase().startsWith(`${scheme}:`)),
  );
}
