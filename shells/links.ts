import appConfig from '../src/assets/appConfig.json' with { type: 'json' };
import { coinCodes, coins } from '../wallet-client/coins';

/** Begins links that only this app knows. */
export const OWN_SCHEME = appConfig.name;

/** Links that open the app, on phones and desktops. */
export const URL_SCHEMES = [OWN_SCHEME, ...coinCodes.map((coin) => coins[coin].livenet.scheme)];
// Such a link connects the account of a payment card.
if (appConfig._enabledExtensions.debitcard) URL_SCHEMES.push('quenro');

/** Apps that the phone build hands a share to, if they are there. */
export const SHARE_SCHEMES = ['twitter', 'tg', 'whatsapp'];

/** Finds such a link among the arguments of a program. */
export function linkIn(argv: readonly string[]): string | undefined {
  return argv.find((arg) =>
    URL_SCHEMES.some((scheme) => arg.toLowerCase().startsWith(`${scheme}:`)),
  );
}
