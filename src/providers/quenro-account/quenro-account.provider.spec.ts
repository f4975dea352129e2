/*
 * Pairs, lists and removes accounts through the provider on a test device, while a scripted user
 * answers its dialogs. The provider's callbacks are wrapped in promises that resolve even on
 * failure, so a test compares an error like any other result. The services run for the whole file,
 * whereas device, user and provider are made anew for each test. A link is spent once a token was
 * made from it, so a test fetches another one unless it is about using the same link again.
 */
import { TestDevice, TestUser } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { PersistenceProvider } from '../persistence/persistence.provider';
import {
  type ApiContext,
  type PairedAccount,
  QuenroAccountProvider,
} from './quenro-account.provider';

/** Apps join accounts at the real payment service. */

class Holder extends TestUser {
  agrees = true;
  /** What is typed as the second factor. */
  code: string | null = null;
  readonly questions: string[] = [];

  override showConfirm(_title: string, message?: string): Promise<boolean> {
    this.questions.push(message!);
    return Promise.resolve(this.agrees);
  }

  /**
   * Null stands for a cancelled prompt. The provider doesn't stop there: it sends the null as the
   * code and leaves the refusal to the service.
   */
  override showPrompt(): Promise<string | null> {
    this.prompts++;
    return Promise.resolve(this.code);
  }
}

let services: LocalServices;
let device: TestDevice;
let user: Holder;
let accounts: QuenroAccountProvider;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start((user = new Holder()));
  accounts = device.get(QuenroAccountProvider);
});
afterEach(() => device.stop());
afterAll(() => services.leave());

/**
 * A link without `otp` leaves it undefined, so no prompt is shown. After a failure only `error` is
 * set, and `toEqual` ignores the two undefined fields.
 */
function pair(link: string, reason?: string) {
  const { secret, email, otp } = Object.fromEntries(new URL(link).searchParams);
  return new Promise<{ error: unknown; paired?: boolean; apiContext?: ApiContext }>((resolve) =>
    accounts.pair({ secret, email, otp }, reason, (error, paired, apiContext) =>
      resolve({ error, paired, apiContext }),
    ),
  );
}

function list(): Promise<PairedAccount[]> {
  return new Promise((resolve) => accounts.getAccounts((_error, list) => resolve(list)));
}

it('joins an account if its holder agrees, and keeps its cards when it joins again', async () => {
  expect(await list()).toEqual([]);
  user.agrees = false;
  const { link } = await services.inviteToAccount({});
  expect(await pair(link)).toMatchObject({ error: null, paired: false });
  expect(await list()).toEqual([]);
  // Declining also drops the token that was kept for this secret, so the provider has to ask the
  // service again, which refuses.
  expect(await pair(link)).toMatchObject({ error: 'This invitation was used already' });

  user.agrees = true;
  const { apiContext } = await pair((await services.inviteToAccount({})).link, 'pay');
  const persistence = device.get(PersistenceProvider);
  await persistence.setQuenroDebitCards('livenet', 'ann@example.com', []);
  await pair((await services.inviteToAccount({})).link);
  // The first question is the declined one. The attempt with the used link failed before it came
  // to a question.
  expect(user.questions.slice(1)).toEqual([
    'To pay you must first add your Quenro account - Ann Baker, ann@example.com',
    'Add this Quenro account (Ann Baker, ann@example.com)?',
  ]);
  const [account] = await list();
  expect(account).toMatchObject({
    email: 'ann@example.com',
    givenName: 'Ann',
    familyName: 'Baker',
    cards: [],
    apiContext: { appIdentity: apiContext!.appIdentity },
  });
  expect(account.apiContext.token).not.toBe(apiContext!.token);

  await new Promise((resolve) => accounts.removeAccount('ann@example.com', resolve));
  expect(await list()).toEqual([]);
});

it('needs no other invitation when an account could not be stored at first', async () => {
  const { link } = await services.inviteToAccount({});
  const store = vi.spyOn(device.get(PersistenceProvider), 'setQuenroAccount');
  // The failed write comes before the provider forgets the token kept under the secret. The second
  // attempt therefore reuses that token instead of spending the link again.
  store.mockRejectedValueOnce(new Error('The disk is full'));
  expect(await pair(link)).toMatchObject({ error: 'The disk is full' });
  expect(await pair(link)).toMatchObject({ error: null, paired: true });
  expect(await list()).toHaveLength(1);
});

it('lets no stranger take the place of an account, though the link names its address', async () => {
  const { apiContext } = await pair((await services.inviteToAccount({})).link);
  const mallory = { email: 'mallory@example.com', givenName: 'Mallory', familyName: 'Cook' };
  const { link } = await services.inviteToAccount(mallory);
  const disguised = link.replace('mallory%40', 'ann%40');
  // Without this, a link encoded differently would stay unchanged and the test would no longer try
  // a foreign address.
  expect(disguised).not.toBe(link);
  user.questions.length = 0;
  expect(await pair(disguised)).toMatchObject({
    error: expect.stringContaining('another account') as string,
  });
  // The names are compared before the user is asked: Mallory Cook is not the stored Ann Baker.
  expect(user.questions).toEqual([]);
  expect((await list())[0].apiContext.token).toBe(apiContext!.token);
});

it('asks for a second factor where the account has one, and logs no secret', async () => {
  const { link, code } = await services.inviteToAccount({
    email: 'bob@example.com',
    twoFactor: true,
  });
  // The loop assigns straight to the user's field. Neither wrong answer spends the link, so the
  // right code still works with it below.
  for (user.code of [null, '000']) {
    expect(await pair(link)).toMatchObject({ error: 'The two-factor code is wrong' });
  }
  user.code = code!;
  const { apiContext } = await pair(link);
  expect(apiContext!.token).toMatch(/^\w+$/);
  expect(user.prompts).toBe(3);

  const log = JSON.stringify(
    [vi.mocked(console.debug), vi.mocked(console.info)].map(({ mock }) => mock.calls),
  );
  // Shows that the request was logged at all; an empty log would pass the checks below as well.
  expect(log).toContain('post auth:');
  const secret = new URL(link).searchParams.get('secret')!;
  for (const text of [secret, code!, apiContext!.token]) expect(log).not.toContain(text);
});

it('tells why an account could not be joined, and stores nothing', async () => {
  const { link } = await services.inviteToAccount({ email: 'eve@example.com' });
  // Fails a single request, the one for the token. It has no error text of its own, so the
  // provider's fallback message is expected.
  await services.fail({ path: '/api/v2/', status: 500, times: 1 });
  expect(await pair(link)).toEqual({ error: 'Quenro service Sigwell create token: ERROR ' });
  const fault = { status: 400, body: { error: 'The account is closed' } };
  await services.fail({ path: '/api/v2/', times: 1, ...fault });
  expect(await pair(link)).toEqual({ error: 'The account is closed' });
  expect(await list()).toEqual([]);
});
