import { errors, TwcError } from './errors';

/** Called once, with an error or a result. */
export type Callback<Result = void> = (error: Error | null, result: Result) => void;

/** Does the work now, and hands over what it gives once the caller has gone on. */
export function answer<Result>(
  callback: Callback<Result>,
  work: () => Result | Promise<Result>,
): void {
  void new Promise<Result>((resolve) => resolve(work())).then(
    (result) => callback(null, result),
    (error: unknown) => callback(toError(error), undefined as Result),
  );
}

/** Whatever else breaks while an answer is read, breaks because the answer is malformed. */
function toError(error: unknown): Error {
  if (error instanceof TwcError) return error;
  return new errors.SERVER_COMPROMISED(undefined, { cause: error });
}

/** Lets the screen go on in the middle of long work. */
export function nextTurn(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}
