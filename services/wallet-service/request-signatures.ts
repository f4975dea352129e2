import { createHash } from 'node:crypto';
import { errors } from '../../wallet-client/errors';
import { isSignedBy, requestText } from '../../wallet-client/signing';
import type { MemberOperations } from '../../wallet-client/wire';
import type { Member, Service } from './service';
import { findMember } from './wallets';

/** Milliseconds by which the time of a request may differ from the service's. */
const LARGEST_DIFFERENCE = 5 * 60_000;

/**
 * Checking a stranger takes as long as checking a member. Everyone can sign with this key: its private
 * half is 1.
 */
const NOBODY = '0279be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798';

/** The signature is for another time, or used up. The client sets its clock, and signs anew. */
export class ClockError extends Error {
  override readonly name = 'ClockError';
}

/** Finds out who sent a request, and takes each one only once. */
export class RequestGate {
  /** Ids of requests with the time (ms) from which on they are too old anyway. */
  private readonly taken = new Map<string, number>();
  private start: number;

  constructor(private readonly service: Service) {
    // Earlier requests may have been taken before a restart.
    this.start = service.now();
  }

  memberOf(
    operation: keyof MemberOperations,
    headers: Record<string, string | string[] | undefined>,
    body: Uint8Array,
  ): Member {
    const [id, time, requestId, signature] = [
      'x-velker-id',
      'x-request-time',
      'x-request-id',
      'x-signature',
    ].map((name) => String(headers[name]));
    if (!/^\d{1,15}$/.test(time) || !/^[0-9a-f]{32}$/.test(requestId)) {
      throw new errors.NOT_AUTHORIZED();
    }
    const now = this.service.now();
    // The clock was set back, and members sign by it.
    if (now < this.start) this.start = now;
    if (Number(time) < this.start || Math.abs(Number(time) - now) > LARGEST_DIFFERENCE) {
      throw new ClockError();
    }
    const digest = createHash('sha256').update(body).digest('hex');
    const text = requestText(operation, id, time, requestId, digest);
    const member = findMember(this.service, id);
    const key = member?.wallet.velkers.find((velker) => velker.id === id)?.requestPubKey;
    const isSigned = isSignedBy(key ?? NOBODY, text, signature);
    if (!member || !key || !isSigned) throw new errors.NOT_AUTHORIZED();
    // Browsers repeat a request by themselves if the connection ends before its answer.
    if (this.taken.has(requestId)) throw new ClockError();
    this.remember(requestId, Number(time) + LARGEST_DIFFERENCE, now);
    return member;
  }

  private remember(requestId: string, end: number, now: number): void {
    this.taken.set(requestId, end);
    // In the order of arrival, which is nearly that of their ends.
    for (const [id, end] of this.taken) {
      // Taken before the clock was set back.
      if (end > now + 2 * LARGEST_DIFFERENCE) continue;
      if (end >= now) break;
      this.taken.delete(id);
    }
  }
}
