// All test files share one page, so what one leaves behind would meet the next.
afterAll(() => vi.unstubAllGlobals());
