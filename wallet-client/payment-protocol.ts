import { isAddress } from './addresses/codec';
import { coinCodes, networkNames } from './coins';
import { errors } from './errors';
import type { NetworkName } from './wire';

/** What a merchant asks to be paid. */
export interface PayProDetails {
  /** Base units. */
  amount: number;
  toAddress: string;
  network: NetworkName;
  memo?: string;
  /** A date and time as text. */
  expires?: string;
  /** Per byte; the gas price for eth. */
  requiredFeeRate?: number;
  /** Call data of an eth payment. */
  data?: string;
  payProUrl: string;
  /** No one between the merchant's host and this device could alter the request. */
  verified: boolean;
}

/** In ms. Nobody waits longer at a till. */
const TIMEOUT = 20_000;
const LONGEST_ANSWER = 100_000;

/** Asks merchants, as PROTOCOL.md tells. */
export const PayProV2 = {
  /** `chain` and `currency` are the coin in capitals. Undefined when the merchant doesn't take it. */
  async selectPaymentOption({
    paymentUrl,
    chain,
    currency,
    cancelled,
  }: {
    paymentUrl: string;
    chain: string;
    currency: string;
    /** Ends the request. */
    cancelled?: AbortSignal;
  }): Promise<PayProDetails | undefined> {
    const details = await fetchDetails(paymentUrl, { chain, currency }, cancelled);
    return details === null ? undefined : readDetails(details, paymentUrl, chain);
  },
};

async function fetchDetails(
  paymentUrl: string,
  choice: { chain: string; currency: string },
  cancelled?: AbortSignal,
): Promise<Record<string, unknown> | null> {
  const request = new AbortController();
  const end = () => request.abort();
  const timer = setTimeout(end, TIMEOUT);
  cancelled?.addEventListener('abort', end);
  let response: Response;
  let answer: unknown;
  try {
    response = await fetch(paymentUrl, {
      method: 'POST',
      headers: { 'content-type': 'application/json', accept: 'application/json' },
      body: JSON.stringify(choice),
      // People are shown the host of the address, so no other may answer.
      redirect: 'error',
      signal: request.signal,
    });
    answer = JSON.parse(await readText(response));
  } catch (cause) {
    end();
    throw new errors.ERROR('The merchant gave no answer', { cause });
  } finally {
    clearTimeout(timer);
    cancelled?.removeEventListener('abort', end);
  }
  if (response.ok) return answer as Record<string, unknown> | null;
  const { message } = Object(answer) as { message?: unknown };
  throw new errors.ERROR(
    typeof message === 'string' ? message : 'The merchant refused the request',
  );
}

/** Some answers never end. */
async function readText({ body }: Response): Promise<string> {
  const reader = body!.getReader();
  const decoder = new TextDecoder();
  let text = '';
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return text;
    text += decoder.decode(value, { stream: true });
    if (text.length > LONGEST_ANSWER) throw new Error('The answer is too long');
  }
}

/** Nothing but what a payment needs, in the types that it has. */
function readDetails(
  details: Record<string, unknown>,
  payProUrl: string,
  chain: string,
): PayProDetails {
  const coin = coinCodes.find((code) => code === chain.toLowerCase());
  const network = networkNames.find((name) => name === details['network']);
  const amount = Number(details['amount']);
  const toAddress = String(details['toAddress']);
  const isSound = coin && network && isAddress(coin, network, toAddress) && amount > 0;
  if (!isSound || !Number.isInteger(amount)) {
    throw new errors.ERROR('The payment request is malformed');
  }
  const { memo, expires, requiredFeeRate, data } = details;
  return {
    amount,
    toAddress,
    network,
    memo: typeof memo === 'string' ? memo : undefined,
    expires: typeof expires === 'string' ? expires : undefined,
    requiredFeeRate: typeof requiredFeeRate === 'number' ? requiredFeeRate : undefined,
    data: typeof data === 'string' ? data : undefined,
    payProUrl,
    verified: isPrivate(new URL(payProUrl)),
  };
}

function isPrivate({ protocol, hostname }: URL): boolean {
  return protocol === 'https:' || /^(?:127\.0\.0\.1|(?:.+\.)?localhost)$/.test(hostname);
}
