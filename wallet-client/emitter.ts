/**
 * Keeps a list of handlers for each event name, with the values of each event typed by `Events`.
 */
type Handlers<Events extends Record<string, unknown[]>> = {
  [Name in keyof Events]?: ((...values: Events[Name]) => void)[];
};

/** Calls handlers at once, in the order in which they came. */
export class Emitter<Events extends Record<string, unknown[]>> {
  private handlers: Handlers<Events> = {};

  on<Name extends keyof Events>(event: Name, handler: (...values: Events[Name]) => void): this {
    // A new array, so a handler added during `emit` waits for the next one.
    this.handlers[event] = [...(this.handlers[event] ?? []), handler];
    return this;
  }

  emit<Name extends keyof Events>(event: Name, ...values: Events[Name]): void {
    for (const handler of this.handlers[event] ?? []) handler(...values);
  }

  removeAllListeners(): this {
    this.handlers = {};
    return this;
  }
}
