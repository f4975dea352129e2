/**
 * Runs the steps on one key one after the other, in the order asked. A step that has none to wait
 * for begins inside the call.
 */
export class KeyQueues {
  private readonly ends = new Map<string, Promise<void>>();

  run<T>(key: string, step: () => Promise<T>): Promise<T> {
    const result = this.ends.get(key)?.then(step) ?? step();
    const forget = () => {
      if (this.ends.get(key) === end) this.ends.delete(key);
    };
    const end = result.then(forget, forget);
    this.ends.set(key, end);
    return result;
  }
}
