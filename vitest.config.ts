import { defineConfig } from 'vitest/config';

/** Everything that needs no Angular. The app's own tests run by `ng test`. */
export default defineConfig({
  resolve: { tsconfigPaths: true },
  test: {
    globals: true,
    include: ['{scripts,services,shells,wallet-client}/**/*.spec.ts'],
  },
});
