/*
 * Checks cash addresses on two levels. The encoder and decoder are first run in both directions
 * over fixed vectors. Then the codec above them has to turn one target into the base58 form and
 * the cash form, and has to refuse malformed texts with its own error code.
 */
import { hexToBytes } from '@noble/hashes/utils.js';
import { decodeCashAddress, encodeCashAddress } from './cash-address';
import { decodeAddress, encodeAddress } from './codec';

const hash20 = 'f5bf48b397dae70be82b3cca4793f8eb2b6cdac9';
const hash64 =
  'd0f346310d5513d9e01e299978624ba883e6bda8f4c60883c10f28c2967e67ec' +
  '77ecc7eeeaeafc6da89fad72d11ac961e164678b868aeeec5f2c1da08884175b';

describe('the vectors of the format', () => {
  // The first byte is the type shifted by three, plus the index of the hash size. Type 15 with 20
  // bytes gives 120, whose upper five bits are 15, the letter "0" that this body starts with.
  it.each([
    [hash20, 0, 'bitcoincash:qr6m7j9njldwwzlg9v7v53unlr4jkmx6eylep8ekg2'],
    [hash20, 1, 'bchtest:pr6m7j9njldwwzlg9v7v53unlr4jkmx6eyvwc0uz5t'],
    [hash20, 1, 'pref:pr6m7j9njldwwzlg9v7v53unlr4jkmx6ey65nvtks5'],
    [hash20, 15, 'prefix:0r6m7j9njldwwzlg9v7v53unlr4jkmx6ey3qnjwsrf'],
    [
      '7adbf6c17084bc86c1706827b41a56f5ca32865925e946ea',
      0,
      'bitcoincash:q9adhakpwzztepkpwp5z0dq62m6u5v5xtyj7j3h2ws4mr9g0',
    ],
    [
      hash64,
      0,
      'bitcoincash:qlg0x333p4238k0qrc5ej7rzfw5g8e4a4r6vvzyrcy8j3s5k0en7calvclhw46hudk5flttj6ydvjc0pv3nchp52amk97tqa5zygg96mtky5sv5w',
    ],
  ])('%s of type %d', (hex, type, text) => {
    const [prefix, body] = text.split(':');
    const address = { prefix, type, hash: Uint8Array.from(hexToBytes(hex)) };
    expect(encodeCashAddress(address)).toBe(body);
    expect(decodeCashAddress(text, [prefix])).toEqual(address);
    // Without a prefix in the text, only the checksum can tell the names apart, so "other" is
    // tried first and has to fail. Upper case must read the same.
    expect(decodeCashAddress(body.toUpperCase(), ['other', prefix])).toEqual(address);
  });

  // Both forms carry the same hash. A key hash starts with 1 or q, a script hash with 3 or p.
  it.each([
    ['1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu', 'qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a'],
    ['1KXrWXciRDZUpQwQmuM1DbwsKDLYAYsVLR', 'qr95sy3j9xwd2ap32xkykttr4cvcu7as4y0qverfuy'],
    ['16w1D5WRVKJuZUsSRzdLp9w3YGcgoxDXb', 'qqq3728yw0y47sqn6l2na30mcw6zm78dzqre909m2r'],
    ['3CWFddi6m4ndiGyKqzYvsFYagqDLPVMTzC', 'ppm2qsznhks23z7629mms6s4cwef74vcwvn0h829pq'],
    ['31nwvkZwyPdgzjBJZXfDmSWsC4ZLKpYyUw', 'pqq3728yw0y47sqn6l2na30mcw6zm78dzq5ucqzc37'],
  ])('%s', (bitcoinForm, cashForm) => {
    const target = decodeAddress('btc', 'livenet', bitcoinForm);
    expect(encodeAddress('bch', 'livenet', target)).toBe(cashForm);
    expect(decodeAddress('bch', 'livenet', 'bitcoincash:' + cashForm)).toEqual(target);
  });
});

// In order: a wrong last letter, mixed case, the prefix of the other network, a doubled prefix,
// the base58 form, a prefix with nothing behind it, and nothing at all.
it.each([
  'qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6b',
  'Qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a',
  'bchtest:qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a',
  'bitcoincash:bitcoincash:qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a',
  '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu',
  'bitcoincash:',
  '',
])('refuses "%s"', (text) => {
  expect(() => decodeAddress('bch', 'livenet', text)).toThrow(
    expect.objectContaining({ code: 'INVALID_ADDRESS' }),
  );
});
