import { wait } from '../../models/wait';

interface Negotiation {
  ConnectionToken: string;
  /** Seconds without a word after which the stream counts as broken. A hub may have no limit. */
  KeepAliveTimeout: number | null;
}

interface Message {
  /** 1 in the message that begins a stream. */
  S?: number;
  /** What the hub says: names, each with arguments. */
  M?: { M: string; A: unknown[] }[];
}

const RETRY_DELAY = 2000;
const REQUEST_TIMEOUT = 20_000;

/**
 * What runs from the start of a hub connection to its end: one stream of server-sent events after
 * the other, and requests beside them.
 */
export class Line {
  readonly started: Promise<void>;

  private readonly ending = new AbortController();
  /** The last call of each method, as a new stream knows nothing of those before. */
  private readonly calls = new Map<string, unknown[]>();
  private callCount = 0;
  /** Names the stream in requests. */
  private token = '';

  constructor(
    private readonly url: string,
    private readonly hub: string,
    private readonly handle: (name: string, argument: unknown) => void,
  ) {
    this.started = this.open().then((messages) => {
      void this.listen(messages);
    });
  }

  async invoke(method: string, args: unknown[]): Promise<void> {
    this.calls.set(method, args);
    const call = { H: this.hub.toLowerCase(), M: method, A: args, I: this.callCount++ };
    const { E: error } = await this.request<{ E?: string }>('send', call);
    if (error) throw new Error(error);
  }

  end(): void {
    this.ending.abort();
    if (!this.token) return;
    // Otherwise the hub waits for half a minute whether the client comes back.
    fetch(this.urlOf('abort'), { method: 'POST', keepalive: true }).catch(() => undefined);
  }

  private async listen(messages?: AsyncGenerator<Message>): Promise<void> {
    const { signal } = this.ending;
    for (;;) {
      try {
        for await (const { M: news = [] } of messages ?? []) {
          for (const { M: name, A: args } of news) {
            // The handler before may have stopped the connection.
            if (!signal.aborted) this.handle(name, args[0]);
          }
        }
      } catch {
        // It broke off, which is as good as its end.
      }
      if (signal.aborted) return;
      await wait(RETRY_DELAY);
      messages = await this.open().catch(() => undefined);
    }
  }

  private async open(): Promise<AsyncGenerator<Message>> {
    const { ConnectionToken, KeepAliveTimeout } = await this.request<Negotiation>('negotiate');
    this.token = ConnectionToken;
    const messages = this.read(KeepAliveTimeout ?? 3600);
    try {
      let first: IteratorResult<Message>;
      do {
        first = await messages.next();
        if (first.done) throw new Error('The hub ended the stream before it began');
      } while (!first.value.S);
      await this.request('start');
      for (const [method, args] of this.calls) await this.invoke(method, args);
      return messages;
    } catch (error) {
      await messages.return(undefined);
      throw error;
    }
  }

  /** The messages of a new stream. Breaks it off after some seconds without any. */
  private async *read(patience: number): AsyncGenerator<Message> {
    const silence = new AbortController();
    const wait = () => setTimeout(() => silence.abort(), patience * 1000);
    let timer = wait();
    try {
      const signal = anyOf([this.ending.signal, silence.signal]);
      const response = await fetch(this.urlOf('connect'), { signal });
      if (!response.ok) throw new Error(`The hub answered ${response.status}`);
      const reader = response.body!.getReader();
      const decoder = new TextDecoder();
      let rest = '';
      for (;;) {
        const { done, value } = await reader.read();
        if (done) return;
        clearTimeout(timer);
        timer = wait();
        const lines = (rest + decoder.decode(value, { stream: true })).split('\n');
        rest = lines.pop()!;
        for (const line of lines) {
          // Not every line holds a message: "data: initialized".
          if (line.startsWith('data: {')) yield JSON.parse(line.slice(6)) as Message;
        }
      }
    } finally {
      clearTimeout(timer);
      silence.abort();
    }
  }

  private async request<Answer>(step: string, data?: object): Promise<Answer> {
    const response = await fetch(this.urlOf(step), {
      method: data ? 'POST' : 'GET',
      body: data && new URLSearchParams({ data: JSON.stringify(data) }),
      signal: anyOf([this.ending.signal, AbortSignal.timeout(REQUEST_TIMEOUT)]),
    });
    if (!response.ok) throw new Error(`The hub answered ${response.status}`);
    return (await response.json()) as Answer;
  }

  private urlOf(step: string): string {
    const query = new URLSearchParams({
      transport: 'serverSentEvents',
      clientProtocol: '1.5',
      connectionData: JSON.stringify([{ name: this.hub.toLowerCase() }]),
      connectionToken: this.token,
    });
    return `${this.url}/${step}?${query}`;
  }
}

/** Aborts with the first of them. Not every phone can combine signals by itself. */
function anyOf(signals: AbortSignal[]): AbortSignal {
  const first = new AbortController();
  for (const signal of signals) {
    const abort = () => first.abort(signal.reason);
    if (signal.aborted) abort();
    else signal.addEventListener('abort', abort, { signal: first.signal });
  }
  return first.signal;
}
