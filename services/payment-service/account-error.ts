/** Its message is for the app. */
export class AccountError extends Error {
  override readonly name = 'AccountError';
}
