/** A program on the eth chains, that is paid like a person. */
interface Contract {
  /** What it uses up beyond the gas of a plain payment. */
  gas: bigint;
  /** It refuses what one block pays it beyond this. */
  mostPerBlock?: bigint;
}

export const SAFE = '0x5afe5afE5afE5afE5afE5aFe5aFe5Afe5Afe5AfE';
export const SALE = '0x5a1E5a1e5A1e5a1E5A1e5A1E5a1E5A1e5A1E5A1e';

const CONTRACTS: Partial<Record<string, Contract>> = {
  [SAFE]: { gas: 23_000n },
  [SALE]: { gas: 9_000n, mostPerBlock: 10n ** 18n },
};

/** The gas that it takes to pay an address. */
export function gasOfRecipient(address: string): bigint {
  return CONTRACTS[address]?.gas ?? 0n;
}

/** `paid` is what the address gets in one block, the payment in question included. */
export function isRefused(address: string, paid: bigint): boolean {
  const { mostPerBlock } = CONTRACTS[address] ?? {};
  return mostPerBlock !== undefined && paid > mostPerBlock;
}
