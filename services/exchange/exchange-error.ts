/** Why a request is refused, in the exchange's own words. */
export class ExchangeError extends Error {
  override readonly name = 'ExchangeError';

  constructor(
    readonly id: string,
    message: string,
    readonly status = 400,
  ) {
    super(message);
  }
}
