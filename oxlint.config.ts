import { readdirSync } from 'node:fs';
import { join } from 'node:path';

import { defineConfig, type OxlintOverride } from 'oxlint';

const folders = (...names: string[]): string[] => names.map((name) => `../**/${name}/**`);

const NODE = ['node:*', '#node/*'];

const NOT_FOR_SHARED = [...NODE, ...folders('main', 'desktop', 'workers', 'ui', 'bridge')];

/** What the whole main process leaves alone. */
const NOT_FOR_MAIN = [
  ...folders('ui', 'bridge', 'shared', 'node'),
  // The files of `src/main/workers` lie one level higher than those of the programs.
  '**/workers/*/**',
  '**/desktop/**',
  '!**/desktop/desktop',
  '!**/desktop/fake-desktop',
];
const SERVICES = readdirSync(join(import.meta.dirname, 'src/main'), { withFileTypes: true })
  .filter((entry) => entry.isDirectory())
  .map(({ name }) => name)
  .filter((name) => !['core', 'database', 'ipc', 'startup'].includes(name));

/** Who may not import what. The last row that fits a file holds for it. */
const DIRECTIONS: [files: string, closed: string[], message: string][] = [
  [
    'src/shared/**',
    NOT_FOR_SHARED,
    'Shared code holds pure rules and records: no Node, no DOM, and nothing of one process.',
  ],
  [
    'src/shared/{channels,commands/inputs}/**',
    [...NOT_FOR_SHARED, 'zod'],
    'Every window starts with these files: take `z` from #shared/commands/schema-language.',
  ],
  [
    'src/ui/**',
    [...NODE, ...folders('main', 'desktop', 'workers', 'bridge', 'shared')],
    'Windows import #shared/* only, and reach the main process through the command channel.',
  ],
  [
    'src/bridge/**',
    [...NODE, ...folders('main', 'desktop', 'workers', 'ui', 'shared')],
    'The bridge runs inside a page: it imports #shared/* only.',
  ],
  [
    'src/node/**',
    folders('main', 'desktop', 'workers', 'ui', 'bridge', 'shared'),
    'Code for every Node process imports #shared/* only.',
  ],
  [
    'src/desktop/**',
    folders('main', 'workers', 'ui', 'bridge', 'shared', 'node'),
    'The desktop host imports #shared/* and #node/* only.',
  ],
  [
    'src/workers/**',
    folders('main', 'desktop', 'ui', 'bridge', 'shared', 'node'),
    'Workers import #shared/* and #node/* only.',
  ],
  [
    'src/main/**',
    [...NOT_FOR_MAIN, ...folders('ipc', 'startup')],
    'A service imports #shared/*, #node/*, the interface of the desktop host, core, database and other services.',
  ],
  [
    'src/main/core/**',
    [...NOT_FOR_MAIN, ...folders('database', ...SERVICES, 'ipc', 'startup')],
    'Core is what everything in the main process stands on: it imports none of it.',
  ],
  [
    'src/main/database/**',
    [...NOT_FOR_MAIN, ...folders(...SERVICES, 'ipc', 'startup')],
    'The database imports core only.',
  ],
  [
    'src/main/ipc/**',
    [...NOT_FOR_MAIN, ...folders('startup')],
    'Routes call services. What starts them is in startup, which nothing else imports.',
  ],
  [
    'src/main/startup/**',
    NOT_FOR_MAIN,
    'The main process calls workers and the desktop host by their interfaces.',
  ],
  [
    'src/main/main.ts',
    folders('ui', 'bridge', 'workers'),
    'This file starts the main process and its host.',
  ],
];

export default defineConfig({
  plugins: ['typescript', 'import', 'unicorn', 'promise'],
  categories: { correctness: 'error' },
  rules: {
    eqeqeq: ['error', 'always', { null: 'ignore' }],
    'no-console': 'error',
    'no-restricted-globals': 'off',
    'typescript/consistent-type-imports': 'error',
    'typescript/no-explicit-any': 'error',
    'typescript/no-non-null-assertion': 'error',
  },
  ignorePatterns: ['dist', '.angular'],
  overrides: [
    {
      files: ['scripts/**', 'bench/**', 'tests/**', '**/*.test.ts'],
      rules: { 'no-console': 'off', 'typescript/no-non-null-assertion': 'off' },
    },
    ...DIRECTIONS.map(([files, group, message]): OxlintOverride => ({
      files: [files],
      rules: { 'no-restricted-imports': ['error', { patterns: [{ group, message }] }] },
    })),
  ],
});
