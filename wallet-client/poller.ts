/** Runs a task at once and then every so many seconds, one run at a time. */
export class Poller {
  private seconds = 15;
  private timer?: ReturnType<typeof setInterval>;
  private isRunning = false;

  constructor(private readonly task: () => Promise<void>) {}

  start(): void {
    this.stop();
    this.timer = setInterval(() => this.run(), this.seconds * 1000);
    this.run();
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  /** Takes effect at once, but starts nothing. */
  setInterval(seconds: number): void {
    this.seconds = seconds;
    if (this.timer !== undefined) this.start();
  }

  private run(): void {
    if (this.isRunning) return;
    this.isRunning = true;
    // What a failed run missed, the next one fetches.
    const end = () => (this.isRunning = false);
    void this.task().then(end, end);
  }
}
