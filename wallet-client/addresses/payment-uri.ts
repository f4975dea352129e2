import { addr } from 'micro-eth-signer';
import { errors } from '../errors';

/** What a payment link such as "bitcoin:1Lq...?amount=0.5" asks for. */
export interface PaymentRequest<Address> {
  /** Absent where `r` tells all. */
  address?: Address;
  /** In 10^-8 coins, for every coin. */
  amount?: number;
  message?: string;
  /** Where the details of the payment can be fetched. */
  r?: string;
}

/**
 * `readAddress` gets the link's scheme and address, and throws on an address that it doesn't know.
 * Some desktops put slashes before the address.
 */
export function readPaymentUri<Address>(
  text: string,
  schemes: string[],
  readAddress: (scheme: string, address: string) => Address,
): PaymentRequest<Address> {
  const [, scheme = '', address, query = ''] =
    /^([a-z]+):\/{0,2}([^?]*)(?:\?(.*))?$/i.exec(text) ?? [];
  if (!schemes.includes(scheme.toLowerCase())) throw new errors.ERROR('This is no payment link');

  const parameters = readQuery(query);
  const { amount, message, r } = parameters;
  // Whoever marks a parameter so wants a wallet that doesn't know it to refuse.
  const isUnderstood = !Object.keys(parameters).some((name) => name.startsWith('req-'));
  if (!isUnderstood || !(address || r)) throw new errors.ERROR('The payment link is malformed');
  return {
    ...(address && { address: readAddress(scheme.toLowerCase(), address) }),
    ...(amount !== undefined && { amount: readAmount(amount) }),
    ...(message !== undefined && { message }),
    ...(r && { r }),
  };
}

function readQuery(query: string): Partial<Record<string, string>> {
  const pairs = query.split('&').filter(Boolean);
  try {
    return Object.fromEntries(
      pairs.map((pair) => {
        const [, name, value] = /^([^=]*)=?(.*)$/s.exec(pair) ?? [];
        return [decodeURIComponent(name), decodeURIComponent(value)];
      }),
    );
  } catch {
    throw new errors.ERROR('The payment link is malformed');
  }
}

/**
 * Digits may stand on one side of the point only, by BIP 21. Moves the point in the text, as
 * multiplying would round.
 */
function readAmount(text: string): number {
  const [, whole, decimals = ''] = /^(?=\.?\d)(\d*)(?:\.(\d{0,8})0*)?$/.exec(text) ?? [];
  const amount = Number(whole + decimals.padEnd(8, '0'));
  if (!Number.isSafeInteger(amount)) throw new errors.ERROR('The payment link is malformed');
  return amount;
}

/** What a payment link of eth asks for, in wei as plain digits. */
export interface EthereumRequest {
  address: string;
  /** The link is for the main network only. */
  isMainnet: boolean;
  /** Absent where the link names none that can be paid, such as a part of a wei. */
  amount?: string;
  gasPrice?: string;
}

/** A link with anything else asks for more than a payment, such as a call of a program. */
const ETHEREUM_PARAMETERS = [
  ...['value', 'amount', 'gas', 'gaslimit', 'gasprice'],
  ...['label', 'message'],
];

/** Reads links by EIP-681: "ethereum:pay-0x9858...@1?value=2.014e18". Throws for all others. */
export function readEthereumUri(text: string): EthereumRequest {
  const [, address = '', chain, query = ''] =
    /^ethereum:\/{0,2}(?:pay-)?(0x[0-9a-f]{40})(@1)?(?:\?(.*))?$/i.exec(text) ?? [];
  const parameters = new Map(
    Object.entries(readQuery(query)).map(([name, value = '']) => [name.toLowerCase(), value]),
  );
  const isUnderstood = [...parameters.keys()].every((name) => ETHEREUM_PARAMETERS.includes(name));
  if (!addr.isValid(address) || !isUnderstood) throw new errors.ERROR('This is no payment link');
  const amount = readWei(parameters.get('value') ?? parameters.get('amount'));
  const gasPrice = readWei(parameters.get('gasprice'));
  return {
    address,
    isMainnet: chain !== undefined,
    ...(amount !== undefined && { amount }),
    ...(gasPrice !== undefined && { gasPrice }),
  };
}

/** Numbers may have an exponent: "2.014e18". */
function readWei(text = ''): string | undefined {
  const [, whole, decimals = '', exponent = '0'] =
    /^(?=[.,]?\d)(\d{0,40})(?:[.,](\d{0,40}?)0*)?(?:e(\d{1,2}))?$/i.exec(text) ?? [];
  const zeros = Number(exponent) - decimals.length;
  if (whole === undefined || zeros < 0) return undefined;
  return String(BigInt(whole + decimals + '0'.repeat(zeros)));
}
