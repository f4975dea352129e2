interface ExchangeError {
  errors?: { id?: string; message?: string }[];
  error?: string;
  error_description?: string;
}

/** What the exchange or its client says of a failure, for people. */
export function exchangeErrorText(error: unknown): string {
  if (typeof error === 'string') return error;
  const { errors, error: code, error_description } = Object(error) as ExchangeError;
  return firstOf(errors)?.message ?? error_description ?? code ?? 'Unknown error';
}

/** The user has withdrawn the app's access, at the exchange. */
export function isRevoked(error: unknown): boolean {
  return firstOf((Object(error) as ExchangeError).errors)?.id === 'revoked_token';
}

/** The exchange takes the stored tokens no more, as when its answer with newer ones got lost. */
export function needsLogin(error: unknown): boolean {
  return (Object(error) as ExchangeError).error === 'invalid_grant';
}

function firstOf(errors: ExchangeError['errors']) {
  return Array.isArray(errors) ? errors.at(0) : undefined;
}
