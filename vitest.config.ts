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
          setupFiles: 'tests/patience.ts',
          expect: { poll: { timeout: 30_000 } },
        },
      },
      {
        test: {
          name: 'flows',
          include: ['tests/flows/**/*.test.ts'],
          setupFiles: 'tests/patience.ts',
          maxWorkers: 3,
          expect: { poll: { timeout: 30_000 } },
        },
      },
    ],
  },
});
