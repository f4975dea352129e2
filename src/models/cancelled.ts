/** Whether the user has withdrawn the finger or the password. They need no message of it. */
export function isCancelled(error: unknown): boolean {
  const { message } = Object(error) as Partial<Error>;
  return message === 'FINGERPRINT_CANCELLED' || message === 'PASSWORD_CANCELLED';
}
