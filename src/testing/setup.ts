/** The timers of a test file, which end with it: they would find its page gone. */
const timers: number[] = [];

for (const name of ['setTimeout', 'setInterval'] as const) {
  const start = globalThis[name];
  const startNoted: typeof start = (handler: TimerHandler, ...rest: unknown[]) => {
    const timer = start(handler, ...(rest as [number]));
    timers.push(timer);
    return timer;
  };
  Object.assign(globalThis, { [name]: startNoted });
}

afterAll(() => timers.forEach((timer) => clearTimeout(timer)));
