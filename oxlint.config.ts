/*
 * Sets the lint rules, above all which part of the program may import which. Lists of path
 * patterns describe what is closed to a part, and each row of DIRECTIONS joins such a list to the
 * files it holds for and to the message shown on a breach. The order of FLOORS is turned into rows
 * of the same form, and the export makes one override of every row. Where several fit a file, the
 * last one wins, so general rows have to stand before their exceptions, as the floors do before
 * the tests.
 */
import { defineConfig, type OxlintOverride } from 'oxlint';

import project from './package.json' with { type: 'json' };

const folders = (...names: string[]): string[] => names.map((name) => `../**/${name}/**`);

/**
 * Node's own modules and, by its alias, the code that needs them.
 */
const NODE = ['node:*', '#node/*'];

/** The packages that run everywhere, and only calculate. */
const PURE_PACKAGES = ['@noble/hashes', 'croner', 'entities', 'immer', 'js-yaml', 're2js', 'zod'];

const NOT_FOR_SHARED = [
  ...NODE,
  ...folders('main', 'desktop', 'workers', 'ui', 'bridge'),
  ...Object.keys(project.dependencies)
    .filter((name) => !PURE_PACKAGES.includes(name))
    .flatMap((name) => [name, `${name}/**`]),
];

/**
 * `shared` is closed here as a relative path only, which leaves windows the alias as their one way
 * to it.
 */
const NOT_FOR_WINDOWS = [...NODE, ...folders('main', 'desktop', 'workers', 'bridge', 'shared')];

/** What the whole main process leaves alone. */
const NOT_FOR_MAIN = [
  ...folders('ui', 'bridge', 'shared', 'node'),
  // The files of `src/main/workers` lie one level higher than those of the programs.
  '**/workers/*/**',
  '**/desktop/**',
  '!**/desktop/desktop',
  '!**/desktop/fake-desktop',
];

/** The folders of the main process, the lowest first, also within a line. Each imports only those before it. */
const FLOORS = `
  core workers database
  audit settings records security network policy notifications http
  organization governance worker-fleet human-work observability
  toolchains shell-integration account
  providers knowledge documents tasks workspaces
  step-kit engine
  workflows reviews integrations data-sources mcp skills
  agents task-commands window updates
  projects apps scheduler webhook email remote-approvals mcp-server
  dashboards marketplace bootstrap onboarding
  logs metrics diagnostics analytics local-models
  support sync backup mentions assistant data quit
  steps ipc startup
`
  .trim()
  .split(/\s+/);

/** What a file in `src/main/<floor>` leaves alone, by how many folders deep it lies in there. */
const floorRules = FLOORS.flatMap((floor, level) =>
  [1, 2, 3, 4].map((depth): [files: string, closed: string[], message: string] => [
    `src/main/${floor}/${'*/'.repeat(depth - 1)}*.ts`,
    [
      ...NOT_FOR_MAIN,
      ...FLOORS.slice(level + 1).map((above) => `${'../'.repeat(depth)}${above}/**`),
    ],
    `What ${floor} asks of a higher floor is handed in at the start, or comes as an event.`,
  ]),
);

/** Who may not import what. The last row that fits a file holds for it. */
const DIRECTIONS: [files: string, closed: string[], message: string][] = [
  [
    'src/shared/**',
    NOT_FOR_SHARED,
    'Shared code holds pure rules and records: no Node, no DOM, and nothing of one process. A package that only calculates belongs into PURE_PACKAGES.',
  ],
  [
    'src/shared/{channels,commands/inputs}/**',
    [...NOT_FOR_SHARED, 'zod'],
    'Every window starts with these files: take `z` from #shared/commands/schema-language.',
  ],
  [
    'src/ui/**',
    NOT_FOR_WINDOWS,
    'Windows import #shared/* only, and reach the main process through the command channel.',
  ],
  [
    'src/ui/kit/**/*.ts',
    [...NOT_FOR_WINDOWS, ...folders('screens')],
    'Screens use the kit: what the kit needs of one is handed in, or moves to the kit.',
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
  ...floorRules,
  [
    'src/main/**/*.{test,fixture}.ts',
    NOT_FOR_MAIN,
    'Tests may use every floor, but no window, no program of a worker and no real host.',
  ],
  [
    'src/main/main.ts',
    folders('ui', 'bridge', 'workers'),
    'This file starts the main process and its host.',
  ],
];

/** Steps run steps within them, so these files need each other. Any others import one way. */
const RECURSION = [
  'src/main/engine/executor/{control-step,parallel-steps,step-list}.ts',
  'src/main/engine/run/{loop-iteration,nested-runs,sub-workflow}.ts',
];

export default defineConfig({
  plugins: ['typescript', 'import', 'unicorn', 'promise'],
  categories: { correctness: 'error' },
  rules: {
    eqeqeq: ['error', 'always', { null: 'ignore' }],
    'import/no-cycle': ['error', { ignoreTypes: false }],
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
    { files: RECURSION, rules: { 'import/no-cycle': 'off' } },
    ...DIRECTIONS.map(([files, group, message]): OxlintOverride => ({
      files: [files],
      rules: { 'no-restricted-imports': ['error', { patterns: [{ group, message }] }] },
    })),
  ],
});
