import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    globalSetup: 'tests/temporary-folder.ts',
    projects: [
      {
        // Rules without a state: their files share one process, which takes a quarter of the time.
        test: { name: 'rules', include: ['src/{shared,bridge}/**/*.test.ts'], isolate: false },
      },
      {
        test: {
          name: 'unit',
          include: [
            'src/{node,main,desktop,workers}/**/*.test.ts',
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
