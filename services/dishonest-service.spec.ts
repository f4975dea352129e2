import { deriveAddress } from '../wallet-client/addresses/derive';
import { Client } from '../wallet-client/client';
import type { Credentials } from '../wallet-client/credentials';
import { Key } from '../wallet-client/key';
import { ownVelker } from '../wallet-client/members';
import type { Txp, TxpRequest } from '../wallet-client/proposals';
import type { SendMaxInfo } from '../wallet-client/records';
import { personalKeyOf, sealText } from '../wallet-client/sealing';
import { newPrivateKey, publicKeyOf } from '../wallet-client/signing';
import { signTerms, signVelker } from '../wallet-client/velkers';
import type { Operations, OperationName, WireProposal, WireWallet } from '../wallet-client/wire';
import type { Services } from './start-services';
import { ask, baseUrlOf, Person, startTestServices } from './testing';

/** What a service could do that wants the money, and how the client refuses it. */

let services: Services;
let owner: Person;
let thief: string;
let request: TxpRequest;

beforeAll(async () => {
  services = await startTestServices();
  owner = new Person(services, 'btc');
  await owner.create();
  for (const amount of ['1000000', '1000000']) await owner.receive(amount);
  const other = new Person(services, 'btc');
  await other.create();
  thief = await other.address();
  request = { outputs: [{ toAddress: await other.address(), amount: 50_000 }], feePerKb: 2000 };
});

afterEach(() => vi.unstubAllGlobals());
afterAll(() => services.stop());

const honestFetch = globalThis.fetch;

/** Lets `change` alter what the service answers to an operation. */
function tamper<Name extends OperationName>(
  operation: Name,
  change: (answer: Operations[Name]['answer']) => unknown,
): void {
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const response = await honestFetch(url, init);
    if (!url.endsWith('/' + operation)) return response;
    const answer = (await response.json()) as Operations[Name]['answer'];
    return Response.json(change(answer) ?? answer);
  });
}

const compromised = expect.objectContaining({ code: 'SERVER_COMPROMISED' }) as unknown;

it.each<[string, (txp: WireProposal) => unknown]>([
  ['another recipient', (txp) => (txp.outputs[0].toAddress = thief)],
  ['another amount', (txp) => (txp.outputs[0].amount = '60000')],
  ['a recipient more', (txp) => void txp.outputs.push({ toAddress: thief, amount: '1000' })],
  ['a dearer fee', (txp) => (txp.fee = '5000')],
  [
    'a dearer fee and a gas price',
    (txp) => Object.assign(txp, { fee: '5000', eth: { gasPrice: '2000' } }),
  ],
])('refuses a proposal with %s', async (_, change) => {
  tamper('createTxProposal', (txp) => void change(txp));
  await expect(owner.createProposal(request)).rejects.toEqual(compromised);
});

it('refuses a fee far above the one that was shown', async () => {
  const byLevel = { ...request, feePerKb: undefined, feeLevel: 'normal' };
  await owner.createProposal({ ...byLevel, dryRun: true });
  tamper('createTxProposal', (txp) => void (txp.fee = String(Number(txp.fee) * 3)));
  await expect(owner.createProposal(byLevel)).rejects.toMatchObject({ code: 'FEE_RISEN' });
});

it('refuses to sign when another proposal comes back from publishing', async () => {
  const earlier = await owner.createProposal(request);
  tamper('publishTxProposal', (txp) => ({ ...earlier.exact.proposal, signature: txp.signature }));
  await expect(owner.propose(request)).rejects.toEqual(compromised);
});

describe('an eth payment that waits for its signature', () => {
  let payer: Person;
  let published: Txp;

  beforeAll(async () => {
    payer = new Person(services, 'eth');
    await payer.create();
    await payer.receive(String(10n ** 18n));
    const outputs = [{ toAddress: await payer.address(), amount: 1e17 }];
    published = await payer.propose({ outputs, feeLevel: 'normal' });
  });

  it.each<[string, (txp: WireProposal) => unknown, string]>([
    [
      'another recipient',
      (txp) => (txp.outputs[0].toAddress = `0x${'1'.repeat(40)}`),
      'SERVER_COMPROMISED',
    ],
    ['another amount', (txp) => (txp.outputs[0].amount = '2'), 'SERVER_COMPROMISED'],
    ['other call data', (txp) => (txp.eth!.data = '0x01'), 'SERVER_COMPROMISED'],
    ['another proposal', (txp) => (txp.id = 'other'), 'SERVER_COMPROMISED'],
    ['a dearer fee', (txp) => (txp.fee = String(2n * BigInt(txp.fee))), 'FEE_RISEN'],
  ])('is not renewed with %s', async (_, change, code) => {
    tamper('renewTxProposal', (txp) => void change(txp));
    await expect(payer.sign(published)).rejects.toMatchObject({ code });
  });

  it('keeps the price that was set', async () => {
    const outputs = [{ toAddress: await payer.address(), amount: 1e17 }];
    const txp = await payer.propose({ outputs, feePerKb: 9e9 });
    tamper('renewTxProposal', ({ eth }) => void (eth!.gasPrice = '8000000000'));
    await expect(payer.sign(txp)).rejects.toEqual(compromised);
  });
});

it('refuses to send all at a dearer rate', async () => {
  const askFor = () =>
    ask<SendMaxInfo>((done) => owner.client.getSendMaxInfo({ feePerKb: 2000 }, done));
  const { fee } = await askFor();
  tamper('getSendMaxInfo', (info) => void (info.fee = String(fee * 2)));
  await expect(askFor()).rejects.toEqual(compromised);
});

describe('signing', () => {
  const refused = expect.objectContaining({ code: 'COULD_NOT_BUILD_TRANSACTION' }) as unknown;
  const sign = (txp: Txp) => owner.key.sign(owner.client.getRootPath(), txp);

  it('refuses inputs that hold more than the service says', async () => {
    tamper('createTxProposal', ({ inputs, change }) => {
      inputs[0].amount = String(Number(inputs[0].amount) - 10_000);
      change!.amount = String(Number(change!.amount) - 10_000);
    });
    const txp = await owner.createProposal(request);
    expect(() => sign(txp)).toThrow(refused);
  });

  it('sends the change to the wallet itself', async () => {
    const honest = await owner.createProposal(request);
    const { proposal } = honest.exact;
    const diverted = { ...proposal, change: { ...proposal.change!, address: thief } };
    expect(sign({ ...honest, exact: { ...honest.exact, proposal: diverted } })).toEqual(
      sign(honest),
    );
  });

  it('refuses a payment that was changed after it was shown', async () => {
    const txp = await owner.createProposal(request);
    expect(() => sign({ ...txp, fee: txp.fee + 1 })).toThrow(refused);
    expect(() => sign({ ...txp, outputs: [] })).toThrow(refused);
  });

  it('refuses with the key of someone else', async () => {
    const txp = await owner.createProposal(request);
    expect(() => Key.create().sign(owner.client.getRootPath(), txp)).toThrow(
      expect.objectContaining({ code: 'MISSING_PRIVATE_KEY' }) as Error,
    );
  });
});

it('refuses addresses that are not its own', async () => {
  tamper('createAddress', (answer) => void (answer.address = thief));
  await expect(owner.address()).rejects.toEqual(compromised);
  tamper('getMainAddresses', (answers) => void (answers[0].address = thief));
  const addresses = (doNotVerify: boolean) =>
    ask((done) => owner.client.getMainAddresses({ doNotVerify }, done as never));
  await expect(addresses(false)).rejects.toEqual(compromised);
  await expect(addresses(true)).resolves.toContainEqual(
    expect.objectContaining({ address: thief }),
  );
});

it('refuses an address of eth that no payment is signed for', async () => {
  const payee = new Person(services, 'eth');
  await payee.create();
  const { address, path } = deriveAddress({ ...payee.client.credentials, m: 1 }, 'm/0/7');
  tamper('createAddress', () => ({ address, path, createdOn: 1 }));
  await expect(payee.address()).rejects.toEqual(compromised);
});

/** The wallet on other terms, under a key that the service knows. */
function forge(wallet: WireWallet, terms: Partial<WireWallet>, forger = newPrivateKey()): void {
  Object.assign(wallet, terms, { pubKey: publicKeyOf(forger) });
  for (const velker of wallet.velkers) {
    delete velker.personal;
    velker.signature = signVelker(forger, wallet, velker);
  }
}

it.each<[string, number, Partial<WireWallet>]>([
  // Gives scripts that begin with OP_0.
  ['whose addresses ask for no signature', 2, { m: -80 }],
  ['that its owner has not made', 1, {}],
])('restores no wallet %s', async (_, n, terms) => {
  const creator = new Person(services, 'btc', n);
  await creator.create(n, n);
  tamper('getWallet', (wallet) => forge(wallet, terms));
  await expect(new Person(services, 'btc', n, creator.key).open()).rejects.toEqual(compromised);
});

it.each([
  ['this', (credentials: Credentials) => ownVelker(credentials).personal],
  [
    'an earlier',
    ({ requestPrivKey, walletPrivKey }: Credentials) =>
      sealText(personalKeyOf(requestPrivKey!), walletPrivKey!),
  ],
])(
  'trusts no shared wallet by what %s version has left for one of another coin',
  async (_, personalOf) => {
    const [ann, mallory] = [new Person(services, 'btc', 2), new Person(services, 'btc', 2)];
    await ann.create(2, 2);
    await mallory.join((await ann.status()).wallet.secret!, 'Mallory');
    await ann.status();
    const shared = new Person(services, 'nvx', 2, ann.key);
    await shared.create(2, 2);
    await new Person(services, 'nvx', 2).join((await shared.status()).wallet.secret!, 'Carol');

    const thief = new Person(services, 'nvx', 2, mallory.key).client.credentials;
    tamper('getWallet', (wallet) => {
      const [own, carol] = wallet.velkers;
      Object.assign(carol, thief.publicKeyRing[0], { id: thief.velkerId });
      forge(wallet, { m: 1 }, mallory.client.credentials.walletPrivKey);
      own.personal = personalOf(ann.client.credentials);
    });
    const restored = new Person(services, 'nvx', 2, ann.key);
    await restored.open();
    expect(restored.client.areMembersKnown()).toBe(false);
    await expect(restored.address()).rejects.toMatchObject({ code: 'MEMBERS_UNCONFIRMED' });
  },
);

it('has no restored phrase take fewer signatures, though a co-signer signs the wallet anew', async () => {
  const [ann, mallory] = [new Person(services, 'btc', 2), new Person(services, 'btc', 2)];
  await ann.create(2, 2);
  await mallory.join((await ann.status()).wallet.secret!, 'Mallory');
  const restore = async () => {
    const { client } = new Person(services, 'btc', 2, ann.key);
    await ask((done) => client.openWallet(done));
    return client.areMembersKnown();
  };
  expect(await restore()).toBe(true);
  tamper('getWallet', (wallet) => {
    const [own] = wallet.velkers;
    const { personal } = own;
    forge(wallet, { m: 1 }, mallory.client.credentials.walletPrivKey);
    own.personal = personal;
  });
  expect(await restore()).toBe(false);
});

it('keeps nobody from their other wallets by a forged one', async () => {
  await new Person(services, 'nvx', 1, owner.key).create();
  tamper('getWallet', ({ coin, velkers }) => {
    if (coin === 'nvx') velkers[0].signature = '';
  });
  const words = owner.key.get().mnemonic!;
  const clients = await ask<Client[]>((done) =>
    Client.serverAssistedImport({ words }, { baseUrl: baseUrlOf(services) }, (error, _, found) =>
      done(error, found),
    ),
  );
  expect(clients.map(({ credentials: { coin } }) => coin)).toEqual(['btc']);
});

it.each<Partial<WireWallet>>([{ m: 1 }, { n: 2 }, { addressType: 'P2PKH' }])(
  'joins no shared wallet on other terms than its creator set: %j',
  async (terms) => {
    const creator = new Person(services, 'btc', 2);
    await creator.create(2, 3);
    const { secret } = (await creator.status()).wallet;
    tamper('getInvitation', (invitation) => void Object.assign(invitation, terms));
    await expect(new Person(services, 'btc', 2).join(secret!, 'Bob')).rejects.toEqual(compromised);
  },
);

it.each<Partial<WireWallet>>([{ addressType: 'P2PKH' }, { m: 1.5 }, { m: 3 }])(
  'joins no shared wallet that takes other signatures than it says, even if its creator agrees: %j',
  async (terms) => {
    const creator = new Person(services, 'btc', 2);
    await creator.create(2, 2);
    const { secret } = (await creator.status()).wallet;
    tamper('getInvitation', (invitation) => {
      Object.assign(invitation, terms);
      const { walletPrivKey } = creator.client.credentials;
      invitation.termsSignature = signTerms(walletPrivKey!, invitation);
    });
    await expect(new Person(services, 'btc', 2).join(secret!, 'Bob')).rejects.toEqual(compromised);
  },
);

describe('in a shared wallet', () => {
  let ann: Person;
  let bob: Person;

  beforeAll(async () => {
    ann = new Person(services, 'btc', 2);
    bob = new Person(services, 'btc', 2);
    await ann.create(2, 2);
    await bob.join((await ann.status()).wallet.secret!, 'Bob');
    await ann.open();
    await ann.receive('1000000');
    await ann.propose(request);
  });

  it.each<[string, (txp: WireProposal) => unknown]>([
    ['recipient', (txp) => (txp.outputs[0].toAddress = thief)],
    ['fee', (txp) => (txp.fee = '1')],
    ['text', (txp) => (txp.message = 'x')],
    ['creator', (txp) => (txp.creatorId = bob.client.credentials.velkerId)],
  ])('refuses a proposal whose %s its creator did not sign', async (_, change) => {
    tamper('getStatus', ({ pendingTxps }) => void change(pendingTxps[0]));
    await expect(bob.status()).rejects.toEqual(compromised);
  });

  it('never gets to see a secret', async () => {
    const sent = vi.fn((...request: Parameters<typeof fetch>) => honestFetch(...request));
    vi.stubGlobal('fetch', sent);
    const cid = new Person(services, 'btc', 2);
    await cid.create(2, 2);
    const dan = new Person(services, 'btc', 2);
    await dan.join((await cid.status()).wallet.secret!, 'Dan Doe');
    await cid.open();
    await cid.receive('1000000');
    await cid.sign(await cid.propose({ ...request, message: 'a surprise' }));

    const { walletPrivKey, sharedEncryptingKey, requestPrivKey } = cid.client.credentials;
    const { mnemonic, xPrivKey } = cid.key.get();
    const traffic = JSON.stringify(sent.mock.calls);
    const secrets = [walletPrivKey, sharedEncryptingKey, requestPrivKey, mnemonic, xPrivKey];
    for (const secret of [...secrets, 'a surprise', 'Savings', 'Dan Doe']) {
      expect(secret).toBeTruthy();
      expect(traffic).not.toContain(secret);
    }
  });

  it('has no address before all have joined', async () => {
    const cid = new Person(services, 'btc', 2);
    await cid.create(2, 2);
    tamper('createAddress', () => ({ address: thief, path: 'm/0/0', createdOn: 1 }));
    await expect(cid.address()).rejects.toMatchObject({ code: 'WALLET_NOT_COMPLETE' });
  });

  it('refuses a proposal that is said to be unpublished', async () => {
    tamper('getStatus', ({ pendingTxps: [txp] }) => {
      txp.status = 'temporary';
      delete txp.signature;
    });
    await expect(bob.status()).rejects.toEqual(compromised);
  });

  it('refuses other terms and members', async () => {
    tamper('getWallet', (wallet) => void (wallet.m = 1));
    await expect(bob.open()).rejects.toEqual(compromised);
    const stranger = new Person(services, 'btc', 2);
    await stranger.create(2, 2);
    const { xPubKey } = stranger.client.credentials;
    tamper('getWallet', (wallet) => void (wallet.velkers[0].xPubKey = xPubKey));
    await expect(bob.open()).rejects.toEqual(compromised);
  });

  it('refuses another address type, also for a member that was copied into the wallet', async () => {
    const copied = new Person(services, 'btc', 2, bob.key);
    copied.client.fromString(
      JSON.stringify({ ...bob.client.credentials, walletPrivKey: undefined }),
    );
    // One member alone could spend.
    tamper('getWallet', (wallet) => forge(wallet, { addressType: 'P2PKH' }));
    await expect(copied.open()).rejects.toEqual(compromised);
  });

  it('takes no harm from an answer that comes late', async () => {
    tamper('getWallet', (wallet) => void wallet.velkers.pop());
    await bob.open();
    expect(bob.client.isComplete()).toBe(true);
  });
});

it.each([null, {}, 'text', { wallet: {} }])('goes on after the answer %j', async (answer) => {
  tamper('getStatus', () => answer ?? 0);
  await expect(owner.status()).rejects.toEqual(compromised);
  vi.unstubAllGlobals();
  await expect(owner.status()).resolves.toMatchObject({ wallet: { status: 'complete' } });
});
