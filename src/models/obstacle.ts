import { translatable } from './translatable';

/**
 * Keeps the app from starting until people do something about it. Its message tells them what, and is
 * marked by `translatable`.
 */
export class Obstacle extends Error {}

/** For a write without which the app can't start. */
export function failToStore(cause: unknown): never {
  throw new Obstacle(
    translatable(
      'The app cannot store anything on this device. Make sure that there is free space, then open the app again. Do not delete the app: your wallets are stored in it.',
    ),
    { cause },
  );
}
