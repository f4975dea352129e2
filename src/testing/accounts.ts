/*
 * Gets payment cards and swap accounts into a running app by calling the app's own providers
 * against the local services. The providers answer through callbacks, which are wrapped in
 * promises so that a test can await them. Both kinds of account belong to the device that is
 * passed in, so its app must be running. For swaps, the caller in `WAYS` runs `enableSwaps` before
 * `logInToSwaps`.
 */
import { env } from '../environments/environment';
import { AppProvider, type ServicesInfo } from '../providers/app/app.provider';
import {
  type ApiContext,
  QuenroAccountProvider,
} from '../providers/quenro-account/quenro-account.provider';
import { QuenroCardProvider } from '../providers/quenro-card/quenro-card.provider';
import { ShapeshiftProvider } from '../providers/shapeshift/shapeshift.provider';
import type { TestDevice } from './device';
import type { LocalServices } from './local-services';

/** Brings a new payment card into the app. Gives its id. */
export async function linkCard(device: TestDevice, services: LocalServices): Promise<string> {
  const email = `${Math.random()}@example.com`;
  const { link } = await services.inviteToAccount({ email });
  const secret = new URL(link).searchParams.get('secret')!;
  const accounts = device.get(QuenroAccountProvider);
  // Pairing needs the secret from the link together with the email that was invited. The context
  // it yields is what `sync` takes next.
  const context = await new Promise<ApiContext>((resolve) =>
    accounts.pair({ secret, email }, '', (_error, _paired, context) => resolve(context!)),
  );
  return new Promise((resolve) =>
    device.get(QuenroCardProvider).sync(context, (_error, cards) => resolve(cards![0].id)),
  );
}

/** Lets the app swap coins, until it ends. */
export async function enableSwaps(device: TestDevice): Promise<void> {
  const settings = (await (await fetch(env.swaps.api)).json()) as ServicesInfo;
  device.get(AppProvider).servicesInfo = settings;
  device.get(ShapeshiftProvider).setCredentials();
}

/** Links an account for swaps, which is made if it is new. Gives its token. */
export async function logInToSwaps(
  device: TestDevice,
  account = { email: 'ann@example.com', username: 'Ann', verified: true },
): Promise<string> {
  const swaps = device.get(ShapeshiftProvider);
  const response = await fetch(swaps.getOauthCodeUrl(), {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(account),
  });
  // The answer is text with the code in an attribute, not JSON: `value="ab12"` gives `ab12`. The
  // first value made wholly of word characters is taken.
  const [, code] = /value="(\w+)"/.exec(await response.text())!;
  return new Promise((resolve) => swaps.getToken(code, (_error, token) => resolve(token!)));
}
