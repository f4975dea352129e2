import type { Callback } from 'wallet-client';

/** The answer of a wallet client's operation: `await answerOf((done) => wallet.openWallet(done))`. */
export function answerOf<Result = void>(
  operation: (done: Callback<Result>) => void,
): Promise<Result> {
  return new Promise((resolve, reject) =>
    operation((error, result) => (error ? reject(error) : resolve(result))),
  );
}
