import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Of files that it has no times of, Vitest begins with the large ones. These are small, but slow. */
const SLOW = /\/(every-way-to-pay|lying-services)\.spec\.ts$/;

/** Leaves no slow file to the end, when it would run alone. */
class SlowFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isSlow = ({ moduleId }: TestSpecification) => SLOW.test(moduleId);
    const sorted = await super.sort(files);
    return [...sorted.filter(isSlow), ...sorted.filter((file) => !isSlow(file))];
  }
}

/** What the app's own tests, `ng test`, need besides Angular's settings. */
export default defineConfig({
  test: {
    globalSetup: 'services/test-server.ts',
    sequence: { sequencer: SlowFirst },
    // Machines may be busy.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    expect: { poll: { timeout: 20_000 } },
  },
});
