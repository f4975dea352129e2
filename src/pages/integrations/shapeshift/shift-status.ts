import { translatable } from '../../../models/translatable';
import type { ShiftStatus } from '../../../providers/shapeshift/shapeshift.provider';

/** How a swap stands, by the word of the service. Others have no text. */
export const SHIFT_STATUS = new Map([
  ['no_deposits', { text: translatable('Pending'), color: 'soft' }],
  ['received', { text: translatable('Pending'), color: 'received' }],
  ['complete', { text: translatable('Completed'), color: 'warn' }],
  ['failed', { text: translatable('Failed'), color: 'bad' }],
]);

/** What is kept of an answer of the service: null for all that it doesn't know yet. */
export function toStatus(answer: ShiftStatus): ShiftStatus {
  return {
    status: answer.status,
    transaction: answer.transaction || null,
    incomingCoin: answer.incomingCoin || null,
    incomingType: answer.incomingType || null,
    outgoingCoin: answer.outgoingCoin || null,
    outgoingType: answer.outgoingType || null,
  };
}
