/*
 * Checks the address, payment link and private key classes of three coins, mostly by tables in
 * which a row names a coin, a text and what should come of it. The coin code picks the class from
 * a small map, so one test body serves all coins. Texts that should be read go through both
 * `isValid` and the constructor, and so do those that should be refused, since the first answers
 * false where the second throws. The constants below are shared by the address and link tests.
 */
import { newPrivateKey } from '../signing';
import { Tavrin, TavrinCash, TavrinNorvane } from './tavrin';

const btc = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu';
const btcScript = '3CWFddi6m4ndiGyKqzYvsFYagqDLPVMTzC';
const btcWitness = 'bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4';
// Of BIP 350, with the checksum that it has for such addresses.
const btcTaproot = 'bc1p0xlxvlhemja6c4dqv22uapctqupfhlxm9h8z3k2e72q4k9hcz7vqzk5jj0';
/**
 * Its first byte is 111, which the early form of Bitcoin Cash uses for testnet too. That is why
 * the `bch` class reads this text, though it refuses `btc` and `btcScript`.
 */
const btcTest = 'mkpZhYtJu2r87Js3pDiWJDmPte2NRZ8bJV';
/**
 * The three cash forms have the hashes of `btc`, `btcScript` and `btcTest`. They stand without a
 * scheme, so that a test can put the right or the wrong one before them.
 */
const bch = 'qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a';
const bchScript = 'ppm2qsznhks23z7629mms6s4cwef74vcwvn0h829pq';
const bchTest = 'qqaz6s295ncfs53m86qj0uw6sl8u2kuw0ymst35fx4';
// The same hash as `btc`, in the form that Bitcoin Cash had for a while.
const bchEarly = 'CTH8H8Zj6DSnXFBKQeDG28ogAS92iS16Bp';

describe('addresses', () => {
  const libraries = { btc: Tavrin.Address, bch: TavrinCash.Address, nvx: TavrinNorvane.Address };

  // Each row has the coin, the text, the network found in it and the text printed. The last two
  // differ where a text has several spellings: upper case comes out in lower case, and cash
  // addresses gain their scheme.
  it.each([
    ['btc', btc, 'livenet', btc],
    ['btc', btcScript, 'livenet', btcScript],
    ['btc', btcWitness, 'livenet', btcWitness],
    ['btc', btcWitness.toUpperCase(), 'livenet', btcWitness],
    ['btc', btcTaproot, 'livenet', btcTaproot],
    ['btc', btcTest, 'testnet', btcTest],
    ['nvx', btc, 'livenet', btc],
    ['bch', bch, 'livenet', 'bitcoincash:' + bch],
    ['bch', 'BITCOINCASH:' + bch.toUpperCase(), 'livenet', 'bitcoincash:' + bch],
    ['bch', bchTest, 'testnet', 'bchtest:' + bchTest],
    ['bch', bchEarly, 'livenet', 'bitcoincash:' + bch],
    ['bch', btcTest, 'testnet', 'bchtest:' + bchTest],
  ] as const)('of %s: %s', (coin, text, network, printed) => {
    const { [coin]: Address } = libraries;
    const address = new Address(text);
    // The constructor is given no network. It tries one after the other, and the record keeps the
    // one that could read the text.
    expect([address.network, address.toString()]).toEqual([network, printed]);
    expect(Address.isValid(text, network)).toBe(true);
    // The text can still be read here. It is refused because its own network isn't the one asked
    // for.
    expect(Address.isValid(text, network === 'livenet' ? 'testnet' : 'livenet')).toBe(false);
  });

  // Some rows are sound addresses of another coin, others have a letter missing or two swapped,
  // which the checksum must notice.
  it.each([
    ['btc', bch],
    ['btc', btc.slice(1)],
    ['btc', btcWitness.replace('w5', '5w')],
    // The same with the earlier checksum, which misses some typing errors.
    ['btc', btcTaproot.replace('zk5jj0', 'h2y7hd')],
    ['nvx', btcWitness],
    ['bch', btc],
    ['bch', btcScript],
    ['bch', bch.replace('m2', '2m')],
    ['bch', ''],
    ['btc', undefined as unknown as string],
  ] as const)('refuse for %s: %s', (coin, text) => {
    const { [coin]: Address } = libraries;
    expect(Address.isValid(text, 'livenet')).toBe(false);
    // The code is the same whatever was wrong, as the errors of the single attempts are dropped
    // and one `INVALID_ADDRESS` is thrown at the end.
    expect(() => new Address(text)).toThrow(expect.objectContaining({ code: 'INVALID_ADDRESS' }));
  });

  it.each([
    [btc, bch],
    [btcScript, bchScript],
    [btcTest, bchTest],
  ])('go from %s to the cash form and back', (bitcoinForm, cashForm) => {
    // Only the type, the hash and the network pass between the classes. `fromObject` writes them
    // as a text of its own coin and reads that again.
    const cash = TavrinCash.Address.fromObject(new Tavrin.Address(bitcoinForm).toObject());
    expect(cash.toString(true)).toBe(cashForm);
    expect(cash.toCashAddress()).toBe(cash.toString());
    expect(cash.toLegacyAddress()).toBe(bitcoinForm);
    expect(Tavrin.Address.fromObject(cash.toObject()).toString()).toBe(bitcoinForm);
  });

  it('have no cash form for witness programs', () => {
    // Bitcoin reads the witness address without complaint, so the refusal below comes from
    // `fromObject` of the cash class.
    const witness = new Tavrin.Address(btcWitness).toObject();
    expect(() => TavrinCash.Address.fromObject(witness)).toThrow(
      expect.objectContaining({ code: 'INVALID_ADDRESS' }),
    );
  });
});

describe('payment links', () => {
  const libraries = { btc: Tavrin.URI, bch: TavrinCash.URI, nvx: TavrinNorvane.URI };
  // Holds ?, = and + of its own. The link carries them percent-encoded, and the reader must give
  // them back as they were.
  const request = 'https://pay.example/i/5?a=1+2';

  // Amounts come out in units of 10^-8: 20.3 becomes 2,030,000,000. Twelve decimals pass if those
  // after the eighth are zeros, and an amount of 0 is kept, not taken for a missing one. The label
  // is left out of the result.
  it.each([
    ['btc', `bitcoin:${btc}`, { address: btc }],
    ['btc', `bitcoin:/${btc}`, { address: btc }],
    ['btc', `bitcoin://${btc}?amount=0.5`, { address: btc, amount: 50_000_000 }],
    ['btc', `BITCOIN:${btc}?amount=20.3`, { address: btc, amount: 2_030_000_000 }],
    ['btc', `bitcoin:${btc}?amount=0.123456780000`, { address: btc, amount: 12_345_678 }],
    ['btc', `bitcoin:${btc}?amount=.5`, { address: btc, amount: 50_000_000 }],
    ['btc', `bitcoin:${btc}?amount=50.`, { address: btc, amount: 5_000_000_000 }],
    ['btc', `bitcoin:${btc}?amount=0`, { address: btc, amount: 0 }],
    [
      'btc',
      `bitcoin:${btc}?message=Caf%C3%A9%20%26%20more&label=x&amount=1`,
      { address: btc, amount: 100_000_000, message: 'Café & more' },
    ],
    ['btc', `bitcoin:?r=${encodeURIComponent(request)}`, { r: request }],
    ['nvx', `norvane:${btc}?amount=1.5`, { address: btc, amount: 150_000_000 }],
    ['bch', `bitcoincash:${bch}?amount=1`, { address: 'bitcoincash:' + bch, amount: 100_000_000 }],
    ['bch', `bchtest:${bchTest}`, { address: 'bchtest:' + bchTest }],
    ['bch', `bitcoincash:${bchEarly}`, { address: 'bitcoincash:' + bch }],
  ] as const)('%s: %s', (coin, text, expected) => {
    const { [coin]: URI } = libraries;
    expect(URI.isValid(text)).toBe(true);
    // The address is an object of the coin's class, so it is compared as text. A link with nothing
    // but `r` has none, and then nothing is added.
    const { address, ...rest } = new URI(text);
    expect({ ...rest, ...(address && { address: address.toString() }) }).toEqual(expected);
  });

  // The amount 0.000000001 is less than one unit, and 90071993 coins make 9,007,199,300,000,000
  // units, more than the 9,007,199,254,740,991 up to which a number is exact. A parameter that
  // begins with `req-` must be understood, or the link is refused.
  it.each([
    ['btc', btc],
    ['btc', ''],
    ['btc', undefined as unknown as string],
    ['btc', 'bitcoin:'],
    ['btc', `bitcoin:?amount=1`],
    ['btc', `bitcoin:${btc}x`],
    ['btc', `bitcoin:${btc}?amount=0,5`],
    ['btc', `bitcoin:${btc}?amount=.`],
    ['btc', `bitcoin:${btc}?amount=`],
    ['btc', `bitcoin:${btc}?amount=1e3`],
    ['btc', `bitcoin:${btc}?amount=0.000000001`],
    ['btc', `bitcoin:${btc}?amount=90071993`],
    ['btc', `bitcoin:${btc}?message=%`],
    ['btc', `bitcoin:${btc}?req-later=1`],
    ['btc', `norvane:${btc}`],
    ['btc', `bitcoincash:${bch}`],
    ['bch', `bitcoincash:${btc}`],
    ['bch', `bchtest:${bch}`],
    ['bch', `bchtest:${bchEarly}`],
    ['nvx', `bitcoin:${btc}`],
  ] as const)('refuse for %s: %s', (coin, text) => {
    const { [coin]: URI } = libraries;
    expect(URI.isValid(text)).toBe(false);
    // No code is asked for, as the causes differ: a broken escape, another coin's scheme, an
    // address of the other network.
    expect(() => new URI(text)).toThrow();
  });
});

describe('private keys', () => {
  // Begins with 5, as livenet keys with an uncompressed public key do. The hex form doesn't tell
  // this.
  const wif = '5KN7MzqK5wt2TP1fQCYyHBtDrXdJuXbUzm4A9rKAteGu3Qi5CVR';

  it('are read as printed and as credentials keep them', () => {
    const hex = 'cbf4b9f70470856bb4f40f80b87edb90865997ffee6df315ab166d713af433a5';
    expect(new Tavrin.PrivateKey(wif, 'livenet').toString()).toBe(hex);
    expect(Tavrin.PrivateKey.fromString(wif).toString()).toBe(hex);
    const walletPrivKey = newPrivateKey();
    // Hex takes a detour: `fromString` writes it as a livenet paper key, which the constructor
    // then reads like any other.
    expect(Tavrin.PrivateKey.fromString(walletPrivKey).toString()).toBe(walletPrivKey);
  });

  // The last row is a Bitcoin address: its checksum is right, but a right checksum doesn't make it
  // a key.
  it.each([wif.slice(1), wif.replace('KN', 'NK'), '0'.repeat(64), '', btc])('refuse %s', (text) => {
    const refusal = expect.objectContaining({ message: 'Invalid private key' }) as Error;
    expect(() => new Tavrin.PrivateKey(text, 'livenet')).toThrow(refusal);
    expect(() => Tavrin.PrivateKey.fromString(text)).toThrow(refusal);
    // Independent of the row: a sound livenet key is refused where testnet is asked for.
    expect(() => new Tavrin.PrivateKey(wif, 'testnet')).toThrow(refusal);
  });
});
