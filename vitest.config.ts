import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    globalSetup: 'tests/temporary-folder.ts',
    projects: [
      {
        test: {
          name: 'unit',
          include: [
            'src/{shared,node,main,desktop,bridge,workers}/**/*.test.ts',
            // What only shows when two layers are looked at together.
            'tests/layers/**/*.test.ts',
          ],
          env: { ORVANE_LOG_SILENT: '1' },
          // Some tests start real programs, beside all other checks.
          testTimeout: 20_000,
          expect: { poll: { timeout: 10_000 } },
        },
      },
      {
        test: {
          name: 'flows',
          include: ['tests/flows/**/*.test.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
          fileParallelism: false,
          expect: { poll: { timeout: 10_000 } },
        },
      },
    ],
  },
});
