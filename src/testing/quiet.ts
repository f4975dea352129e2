/** What the app notes in its log would bury what a test tells. Errors show, unless a test expects them. */
beforeEach(() => {
  for (const method of ['debug', 'info', 'log', 'warn'] as const) {
    vi.spyOn(console, method).mockReturnValue();
  }
});
