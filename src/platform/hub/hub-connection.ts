import { Line } from './line';

/**
 * A connection to one hub of a SignalR 2 service. When it drops, it is made anew and its calls are
 * repeated, until it is stopped.
 */
export class HubConnection {
  private readonly url: string;
  private readonly handlers = new Map<string, Set<(argument: unknown) => void>>();
  private line?: Line;

  constructor(
    address: string,
    private readonly hub: string,
  ) {
    // Services expect this behind the address that they are known by.
    this.url = `${address}/signalr`;
  }

  /** Hands on what the hub says under a name, whose case doesn't matter. The result ends that. */
  on(name: string, handler: (argument: unknown) => void): () => void {
    const handlers = this.handlersOf(name);
    handlers.add(handler);
    return () => handlers.delete(handler);
  }

  /** Fails when the hub can't be reached, or when the connection is stopped meanwhile. */
  start(): Promise<void> {
    if (!this.line) {
      const line = new Line(this.url, this.hub, (name, argument) => {
        for (const handler of [...this.handlersOf(name)]) handler(argument);
      });
      this.line = line;
      line.started.catch(() => {
        if (this.line === line) this.stop();
      });
    }
    return this.line.started;
  }

  async invoke(method: string, ...args: unknown[]): Promise<void> {
    if (!this.line) throw new Error('The connection is not started');
    await this.line.invoke(method, args);
  }

  stop(): void {
    this.line?.end();
    this.line = undefined;
  }

  private handlersOf(name: string): Set<(argument: unknown) => void> {
    const key = name.toLowerCase();
    const handlers = this.handlers.get(key) ?? new Set();
    this.handlers.set(key, handlers);
    return handlers;
  }
}
