/*
 * Judges command lines of npm, pnpm, yarn, bun, node and npx by way of tables that `judgeProgram`
 * reads, with runners for what a table alone can't decide. `exec`, `dlx`, `x` and npx pass through
 * `packageRunner` to `judgeNodeTool`, which looks the tool up in `NODE_TOOLS` and gives its entry
 * to `judgeProgram` again. A first word that is no command of npm ends as unknown, while pnpm,
 * yarn and bun try it as a tool and then as a script. Nothing is kept between calls.
 */
import { shorten } from '../texts';
import { judgeProgram, type Program, type Runner } from './program';
import { type CommandVerdict, isPublishName, publishes, serves, unknown, unsafe } from './verdict';

/** What runners of tests take. Nothing here writes a file or loads a program. */
const TESTS =
  '--run --ci --coverage --no-coverage --runInBand --bail --bail= --verbose --silent --quiet --headless --no-watch --watch=false --watchAll=false --passWithNoTests --findRelatedTests --updateSnapshot -u --no-color --maxWorkers= --browsers= --project= --testNamePattern: --testPathPattern: --include= --grep: -t:';
const LINTS = '--fix --quiet --cache --no-cache --max-warnings: --ext: --format=stylish --no-color';
const COMPILES =
  '--noEmit --pretty --skipLibCheck --incremental --build -b --force --strict --project: -p: --version';

/**
 * `judgeProgram` looks for these before it reads the `safe` entries, and only ahead of a `--`. It
 * compares whole arguments, so `--watch=false` is not caught here and is left to the usage text,
 * where `TESTS` lists it.
 */
const watches = { '--watch': serves, '-w': serves };

/** The tools of a project, which its package runner finds there. */
const NODE_TOOLS: Readonly<Record<string, Program>> = {
  'tsc|vue-tsc': { safe: { '': `${COMPILES} <words>` }, refusedOptions: watches },
  'vitest|jest|mocha|ava': { safe: { '': `${TESTS} <words>` }, refusedOptions: watches },
  eslint: { safe: { '': `${LINTS} <words>` } },
  stylelint: { safe: { '': `${LINTS} <words>` } },
  prettier: {
    safe: { '': '--check -c --write -w --list-different -l --ignore-unknown -u <words>' },
  },
  biome: { safe: { 'check|lint|format|ci': '--write --fix --apply <words>' } },
  'svelte-check': { safe: { '': '--tsconfig= --fail-on-warnings' }, refusedOptions: watches },
  playwright: { safe: { test: `${TESTS} --reporter=list --reporter=line <words>` } },
  cypress: { safe: { run: '--headless --spec: --quiet' } },
  ng: {
    safe: {
      'build|b|lint|extract-i18n|version': `${TESTS} --configuration: -c: <words>`,
      'test|t|e2e|e': `${TESTS} --configuration: -c: <words>`,
      'generate|g': '--skip-tests --standalone --dry-run -d --flat --inline-style <words>',
    },
    refusedOptions: { '--watch': serves },
  },
  next: { safe: { 'build|lint|info|typegen': '--no-lint --fix' } },
  vite: { safe: { build: '--mode:' }, refusedOptions: watches },
  nuxt: { safe: { 'build|typecheck|generate|prepare': '' } },
  astro: { safe: { 'build|check|sync': '' }, refusedOptions: watches },
  turbo: { safe: { run: '--filter= --force <targets>', '': '--filter= --force <targets>' } },
  nx: {
    safe: { 'build|test|lint|typecheck': '--configuration= --skip-nx-cache <words>' },
  },
  lerna: { safe: { run: '--scope= <script>' } },
  webpack: { safe: { '': '--mode= --mode:', build: '--mode= --mode:' }, refusedOptions: watches },
  rollup: { safe: { '': '-c --config' }, refusedOptions: watches },
  'knip|depcheck': { safe: { '': '--production' } },
  prisma: { safe: { 'validate|format|generate': '--schema=' } },
  'drizzle-kit': { safe: { check: '--config=' } },
  '@stoplight/spectral-cli': { safe: { lint: '--fail-severity= --quiet <words>' } },
};

/**
 * Must match the whole subcommand: `dev` starts a server, `dev-build` does not count as one.
 */
const SERVES_RE = /^(?:serve|dev|start|preview|watch|open)$/;
const VERSION_RE = /(?<=.)@(?:\d[\w.-]*|latest)$/;

/** Undefined for what is no tool of projects. */
export function judgeNodeTool(name: string, args: readonly string[]): CommandVerdict | undefined {
  const tool = name.replace(VERSION_RE, '').toLowerCase();
  // One key can hold several names, such as `vitest|jest|mocha|ava`, so looking up
  // `NODE_TOOLS[tool]` would miss them.
  const found = Object.entries(NODE_TOOLS).find(([names]) => names.split('|').includes(tool));
  // Not a verdict yet: `packageRunner` turns this into unknown, and `scriptOrTool` goes on to try
  // the name as a script.
  if (!found) return undefined;
  // The first argument without a dash, which for a tool without subcommands is often a file:
  // `eslint src` gives `src`.
  const sub = args.find((arg) => !arg.startsWith('-'))?.toLowerCase();
  const called = `"${sub ? `${tool} ${shorten(sub)}` : tool}"`;
  // Comes before the table, so a publishing word gets its own verdict and not the plain unknown of
  // a missing entry.
  if (sub && isPublishName(sub)) return publishes(called);
  // `vite` starts its server when it has no arguments at all. With only an option, as in `vite
  // --host`, it goes on to `judgeProgram`, whose table has no entry for it.
  const isServer = sub ? SERVES_RE.test(sub) : tool === 'vite' && args.length === 0;
  // Takes all of `args`, subcommand included, because `judgeProgram` matches the subcommand by
  // itself.
  return isServer ? serves(called) : judgeProgram(tool, found[1], args);
}

/**
 * Skipped only ahead of the tool's name; behind it, the same words belong to the tool.
 */
const RUNNER_FLAGS = ['--no-install', '--yes', '-y', '--'];

/**
 * For `--yes tsc --noEmit` the start is 1, the name `tsc`, and `--noEmit` is left for the tool.
 * When there are only flags, `findIndex` gives -1 and `args[-1]` is undefined, which is the case
 * of nothing to run. Any other leading option is taken for the name and ends as unknown.
 */
const packageRunner: Runner = (args, called) => {
  const start = args.findIndex((arg) => !RUNNER_FLAGS.includes(arg));
  const name = args[start];
  if (name === undefined) return unknown(`${called} with nothing to run.`);
  return (
    judgeNodeTool(name, args.slice(start + 1)) ??
    unknown(`"${shorten(name)}" is not a known project tool; npx may download and run it.`)
  );
};

/** npx and its like */
export const PACKAGE_RUNNER: Program = {
  runs: { '': (args) => packageRunner(args, 'npx') },
};

const INSTALLS =
  '--no-audit --no-fund --prefer-offline --offline --ignore-scripts --legacy-peer-deps --frozen-lockfile --no-frozen-lockfile --immutable --silent -s --quiet --no-progress --production --omit= --include= --loglevel= --force <packages>';
const SCRIPTS = `${TESTS} ${LINTS} --if-present --workspaces -s --noEmit --check <script>`;
const READS = '--json --depth= --all --prod --production --omit= --long <words>';

/**
 * Serves as a refusal for subcommands and for options alike, so `called` is `"npm link"` in one
 * case and `"npm -g"` in the other.
 */
const machineWide = (called: string) =>
  unsafe(`${called} changes machine-wide state, not this workspace.`);

/** Runs the script that a word names, or the installed tool of that name. */
const scriptOrTool: Runner = (args, called) => {
  const [name = '', ...rest] = args;
  const tool = judgeNodeTool(name, rest);
  if (tool) return tool;
  // As an `otherwise`, this gets `args` with the name still in front and `called` as the bare
  // program. So `pnpm lint:css` is judged as the words of `SCRIPTS`, and `yarn node x.js` or `bun
  // ./a.ts` is asked.
  return /^node$|[./\\]/.test(name)
    ? unknown("Runs a script of the project's choosing.")
    : judgeProgram(called, { safe: { '': SCRIPTS } }, args);
};

/**
 * The order in `judgeProgram` matters here: refusals win over `runs` and `safe`, so `npm install
 * -g x` is refused although `install` has a `safe` entry. Behind a `--` the `-g` is the script's
 * own and is not refused here. `npm publish` is an entry of two words for `yarn npm publish`.
 */
const COMMON: Program = {
  safe: {
    'install|i|add|update|up|upgrade|remove|rm|uninstall|un': INSTALLS,
    'ls|list|outdated|audit|view|info|why|explain|doctor|root|bin|prefix': READS,
    'run|run-script': SCRIPTS,
  },
  refused: {
    'publish|unpublish|deprecate|dist-tag|login|logout|adduser|owner|access|token|team|org|npm publish':
      publishes,
    'link|unlink|config|set|cache|global': machineWide,
  },
  refusedOptions: { '-g': machineWide, '--global': machineWide },
  runs: { 'exec|dlx|x': packageRunner },
};

/**
 * Judges a script that is called without `run`. `judgeProgram` has cut off the verb by then, so
 * callers put it back: `npm t --coverage` arrives as `--coverage` with `npm t`, and goes on as
 * `test --coverage` with `npm`.
 */
const named: Runner = (args, called) => judgeProgram(called, { safe: { '': SCRIPTS } }, args);

/**
 * Spreading `COMMON` is shallow: an entry that sets `safe` or `runs` replaces the common one, and
 * must spread it again to keep it. `bun test` has an entry of its own and is not judged as a
 * script.
 */
export const NODE_PROGRAMS: Readonly<Record<string, Program>> = {
  npm: {
    ...COMMON,
    options: '--silent -s --prefix: -C: --workspace: -w: --workspaces --if-present',
    safe: { ...COMMON.safe, ci: INSTALLS },
    runs: {
      ...COMMON.runs,
      't|tst': (args, called) => named(['test', ...args], called.split(' ')[0] ?? called),
      ...Object.fromEntries(
        ['test', 'build', 'lint', 'typecheck', 'check', 'format'].map((name): [string, Runner] => [
          name,
          (args, called) => named([name, ...args], called.split(' ')[0] ?? called),
        ]),
      ),
    },
  },
  pnpm: {
    ...COMMON,
    options: '--silent -s --recursive -r --workspace-root -w --filter: -F: --dir: -C:',
    safe: { ...COMMON.safe, fetch: INSTALLS },
    otherwise: scriptOrTool,
  },
  yarn: {
    ...COMMON,
    options: '--silent -s --cwd:',
    runs: {
      ...COMMON.runs,
      // The first argument is the workspace's name: `yarn workspace web test` is judged as `yarn
      // test`. The table refers to itself here, which works because the function runs only after
      // the constant is set.
      workspace: (args) => judgeProgram('yarn', NODE_PROGRAMS.yarn ?? {}, args.slice(1)),
    },
    otherwise: scriptOrTool,
  },
  bun: {
    ...COMMON,
    options: '--silent --cwd=',
    safe: {
      ...COMMON.safe,
      test: `${TESTS} --timeout= <words>`,
    },
    otherwise: scriptOrTool,
  },
  node: {
    safe: {
      '--test': '--test-name-pattern= --test-reporter=spec --test-reporter=tap --test-only <words>',
    },
    // Reached by `node app.js`, but not by `node -e ...`: `judgeProgram` calls `otherwise` only
    // for a first word without a dash, and answers unknown itself for the rest.
    otherwise: () => unknown("Runs a script of the project's choosing."),
  },
};
