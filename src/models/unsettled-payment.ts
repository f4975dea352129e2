import { translatable } from './translatable';

/** Nobody knows whether a payment was made. Who is told that it failed would pay again. */
export class UnsettledPayment extends Error {}

/** What the user is told of it, by how far it had got. */
export const DOUBTS = translatable({
  created:
    'There was no answer, and the payment may exist. Please look at your wallet before you try again.',
  sent: 'The payment may have been sent. Please look at your wallet before you try again.',
  earlier:
    'An earlier payment for this is not settled yet. Please look at your wallet, or try again in a few minutes.',
});
