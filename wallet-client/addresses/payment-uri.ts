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
