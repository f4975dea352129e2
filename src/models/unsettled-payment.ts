/** Nobody knows whether a payment was sent. Who is told that it failed would pay again. */
export class UnsettledPayment extends Error {}
