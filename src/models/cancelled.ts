const CANCELLATIONS = [
  'FINGERPRINT_CANCELLED',
  'PASSWORD_CANCELLED',
  'PAYMENT_CANCELLED',
  'REQUEST_CANCELLED',
];

/** Whether the user has withdrawn what they had begun. They need no message of it. */
export function isCancelled(error: unknown): boolean {
  const { message = '' } = Object(error) as Partial<Error>;
  return CANCELLATIONS.includes(message);
}
