import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, randomBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { errorFrom, errors, TwcError } from './errors';
import { requestText, signText } from './signing';
import type { MemberOperations, OpenOperations, Operations, WireError } from './wire';

/** Who signs a request; credentials fit. */
export interface Requester {
  velkerId: string;
  requestPrivKey?: string;
}

export interface ConnectionOptions {
  baseUrl: string;
  /** Milliseconds until a request counts as unanswered. */
  timeout: number;
  /** Name and version of the app. */
  partner?: string;
  partnerVersion?: string;
  /** Gets a line for each answer. */
  report: (line: string, status: number) => void;
}

/** A merchant didn't take a payment, and says why. */
export class MerchantRefusal extends TwcError {
  constructor(message?: string) {
    super('ERROR', message);
  }
}

/**
 * Milliseconds by which the clock of each service is ahead of the device's, by its address. One that
 * lies misleads its own wallets only, whose payments it could hold back as well.
 */
const clockLeads = new Map<string, number>();

/** Asks the wallet service, as PROTOCOL.md tells. */
export class Connection {
  constructor(private readonly options: ConnectionOptions) {}

  /** The service's time in milliseconds, as far as it is known. */
  now(): number {
    return Date.now() + (clockLeads.get(this.options.baseUrl) ?? 0);
  }

  ask<Name extends keyof OpenOperations>(
    operation: Name,
    request: OpenOperations[Name]['request'],
  ): Promise<OpenOperations[Name]['answer']> {
    return this.post(operation, JSON.stringify(request), () => ({}));
  }

  async askAs<Name extends keyof MemberOperations>(
    requester: Requester,
    operation: Name,
    request: MemberOperations[Name]['request'],
  ): Promise<MemberOperations[Name]['answer']> {
    const body = JSON.stringify(request);
    return this.post(operation, body, () => this.sign(requester, operation, body));
  }

  private sign(
    { velkerId, requestPrivKey }: Requester,
    operation: keyof MemberOperations,
    body: string,
  ): Record<string, string> {
    if (!requestPrivKey) throw new errors.MISSING_PRIVATE_KEY();
    const time = String(this.now());
    const requestId = bytesToHex(randomBytes(16));
    const bodyHash = bytesToHex(sha256(utf8ToBytes(body)));
    const text = requestText(operation, velkerId, time, requestId, bodyHash);
    return {
      'x-velker-id': velkerId,
      'x-request-time': time,
      'x-request-id': requestId,
      'x-signature': signText(requestPrivKey, text),
    };
  }

  private async post<Name extends keyof Operations>(
    operation: Name,
    body: string,
    sign: () => Record<string, string>,
    isRepeated = false,
  ): Promise<Operations[Name]['answer']> {
    const { status, answer } = await this.send(operation, body, sign());
    this.options.report(`${operation}: ${status}`, status);
    if (status === 200 && answer !== undefined) return answer;

    const { code, message, time } = Object(answer) as Partial<WireError>;
    if (code === 'CLOCK' && isTime(time) && !isRepeated) {
      clockLeads.set(this.options.baseUrl, time - Date.now());
      return this.post(operation, body, sign, true);
    }
    throw toError(status, code, message);
  }

  private async send(operation: string, body: string, signature: Record<string, string>) {
    const { baseUrl, timeout, partner, partnerVersion } = this.options;
    const headers = {
      'content-type': 'application/json',
      ...(partner && { 'x-partner': partner }),
      ...(partnerVersion && { 'x-partner-version': partnerVersion }),
      ...signature,
    };
    try {
      const signal = AbortSignal.timeout(timeout);
      const response = await fetch(`${baseUrl}/v1/${operation}`, {
        method: 'POST',
        headers,
        body,
        signal,
      });
      return { status: response.status, answer: parse(await response.text()) };
    } catch (cause) {
      throw new errors.CONNECTION_ERROR(undefined, { cause });
    }
  }
}

/** Screens can't write every number as a date. */
function isTime(time: unknown): time is number {
  return typeof time === 'number' && !Number.isNaN(new Date(time).getTime());
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function toError(status: number, code?: string, message?: string): Error {
  // Screens know the refusal of a whole country by this text.
  if (status === 403) return new errors.ERROR('403');
  if (status >= 500) return new errors.SERVICE_FAILED(`The wallet service answered ${status}`);
  if (code === 'MERCHANT_REFUSED') return new MerchantRefusal(message);
  // The service answers so once more if the answer to a request that was signed anew got lost, too.
  if (code === 'CLOCK') return new errors.CONNECTION_ERROR();
  // A web server that isn't a wallet service says nothing that we know.
  return code ? errorFrom(code, message) : new errors.NOT_FOUND();
}
