/*
 * Takes invitations through encoding and back, then feeds damaged codes and foreign texts to
 * `parseSecret`, which must refuse them with one message.
 */
import { invitationCode, newWalletId, parseSecret, readInvitation } from './invitation';
import { newPrivateKey } from './signing';

// Sixteen zero bytes encode to sixteen "1"s, padded with six "0"s to 22; the `ff` rows fill their
// fields without padding.
it.each([
  [newWalletId(), newPrivateKey()],
  ['00'.repeat(16), '00'.repeat(31) + '01'],
  ['ff'.repeat(16), 'ff'.repeat(32)],
])('carries all it takes to join: %s', (walletId, walletPrivKey) => {
  const invitation = { walletId, walletPrivKey, network: 'testnet', coin: 'bch' } as const;
  const code = invitationCode(invitation);
  expect(code).toMatch(/^[0-9A-HJ-NP-Za-km-z]{70,80}$/);
  expect(readInvitation(code)).toEqual(invitation);
  expect(parseSecret(code)).toEqual({ walletId, network: 'testnet', coin: 'bch' });
});

const code = invitationCode({
  walletId: newWalletId(),
  walletPrivKey: newPrivateKey(),
  network: 'livenet',
  coin: 'btc',
});

// `Lxyz` fails on its coin. The changed character 30 lies in the private key, where only the
// checksum notices it.
it.each([
  '',
  code.slice(1),
  code + '1',
  code.replace('Lbtc', 'Leth'),
  code.replace('Lbtc', 'Lxyz'),
  code.slice(0, 30) + (code[30] === 'A' ? 'B' : 'A') + code.slice(31),
  'abandon '.repeat(11) + 'about',
])('refuses "%s"', (text) => {
  expect(() => parseSecret(text)).toThrow(
    expect.objectContaining({ message: 'The invitation code is invalid' }),
  );
});
