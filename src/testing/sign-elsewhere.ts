import { Transaction } from 'micro-eth-signer';
import type { Wallet } from '../models/wallet';
import { KeyProvider } from '../providers/key/key.provider';
import type { TestDevice } from './device';

/** The first payment of a wallet of eth, by another program that holds the phrase. */
export function signElsewhere(
  device: TestDevice,
  wallet: Wallet,
  to: string,
  value: bigint,
): string {
  const key = device.get(KeyProvider).getKey(wallet.keyId)!;
  const { privateKey } = key.accountKey(wallet.getRootPath()).derive('m/0/0');
  return Transaction.prepare({
    ...{ type: 'legacy', chainId: 1n, nonce: 0n, gasPrice: 20_000_000_000n },
    ...{ to, value, gasLimit: 21_000n, data: '' },
  })
    .signBy(privateKey!)
    .toHex()
    .replace(/^0x/, '');
}
