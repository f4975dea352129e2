import { errors } from '../../wallet-client/errors';
import type { CoinCode } from '../../wallet-client/wire';
import { PrivateHostError, postOutside } from './post-outside';

/** The merchant's own words stand in `message`, for the payer to read. */
export class MerchantRefusal extends Error {
  override readonly name = 'MerchantRefusal';
}

/** Nobody knows whether the merchant takes the payment. */
export class NoAnswer extends errors.ERROR {
  constructor(options?: ErrorOptions) {
    super('The merchant gave no answer', options);
  }
}

const TIMEOUT = 30_000;
const LONGEST_ANSWER = 10_000;

interface MerchantAnswer {
  memo?: unknown;
  code?: unknown;
  message?: unknown;
}

/**
 * Hands the signed transaction to the merchant that asked for it, by the address of the payment
 * request, and gives its memo. The merchant answers `{ memo }`, or `{ message, code }` with a 4xx
 * status. It may be asked again for the same transaction.
 */
export async function payMerchant(
  payProUrl: string,
  coin: CoinCode,
  rawTx: string,
): Promise<string | undefined> {
  const currency = coin.toUpperCase();
  let response: Response;
  let text: string;
  try {
    // The payer has approved this host and no other.
    response = await postOutside(withKnownHost(payProUrl), {
      body: JSON.stringify({ chain: currency, currency, transactions: [rawTx] }),
      signal: AbortSignal.timeout(TIMEOUT),
    });
    text = await readText(response);
  } catch (cause) {
    if (cause instanceof PrivateHostError) {
      throw new MerchantRefusal('The address of the merchant is not public');
    }
    throw new NoAnswer({ cause });
  }
  const { memo, code, message } = parse(text);
  if (response.ok) return typeof memo === 'string' ? memo : undefined;
  // The merchant, or a gateway in its place, doesn't know whether the payment was taken.
  if (response.status >= 500) throw new NoAnswer();
  if (code === 'INVOICE_EXPIRED' || code === 'UNCONFIRMED_INPUTS_NOT_ACCEPTED') {
    throw new errors[code]();
  }
  throw new MerchantRefusal(
    typeof message === 'string' ? message : 'The merchant refused the payment',
  );
}

/** All names below "localhost" are this machine, as browsers know and Node doesn't. */
function withKnownHost(address: string): string {
  const url = new URL(address);
  if (url.hostname.endsWith('.localhost')) url.hostname = 'localhost';
  return url.href;
}

async function readText({ body }: Response): Promise<string> {
  const decoder = new TextDecoder();
  let text = '';
  for await (const chunk of body ?? []) {
    text += decoder.decode(chunk, { stream: true });
    if (text.length > LONGEST_ANSWER) throw new Error('the answer is too long');
  }
  return text;
}

function parse(text: string): MerchantAnswer {
  try {
    return (JSON.parse(text) as MerchantAnswer | null) ?? {};
  } catch {
    // Not the words of a merchant: they are for nobody else.
    return {};
  }
}
