// The checks that need nothing of the machine, and what runs one of them and counts.
import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));
export const bin = (path) => join(root, 'node_modules', path);

/** Angular needs an older TypeScript than this one, which checks the same in a tenth of the time. */
const types = (project) => [bin('typescript-7/bin/tsc'), '-p', project, '--noEmit'];

/** The types of all windows and their tests: the tests themselves are built without a look at them. */
export const windowTypes = {
  name: 'types of windows',
  args: [
    bin('@angular/compiler-cli/bundles/src/bin/ngc.js'),
    '-p',
    'src/ui/tsconfig.test.json',
    '--noEmit',
  ],
};

export const format = (...files) => ({
  name: 'format',
  args: [
    bin('prettier/bin/prettier.cjs'),
    '--check',
    '--log-level=warn',
    '--ignore-unknown',
    '--cache',
    '--cache-strategy=content',
    `--cache-location=${join(root, 'dist/format.json')}`,
    ...files,
  ],
});

export const lintAndTypes = [
  { name: 'lint', args: [bin('oxlint/bin/oxlint'), '--quiet'] },
  { name: 'types of programs', args: types('.') },
  { name: 'types of shared code', args: types('src/shared') },
  { name: 'types of the bridge', args: types('src/bridge') },
  { name: 'types of the dialogs', args: types('src/desktop/dialogs/page') },
];

const totals = { passed: 0, failed: 0 };

/** Prints the output of a check that failed. One with a `report` counts its tests, any other as one. */
export async function check({ name, args, report }) {
  const started = performance.now();
  const { code, output } = await run(args);
  const counts = report ? readCounts(report) : undefined;
  totals.passed += counts?.passed ?? (code === 0 ? 1 : 0);
  totals.failed += Math.max(counts?.failed ?? 0, code === 0 ? 0 : 1);
  const seconds = ((performance.now() - started) / 1000).toFixed(1);
  if (code !== 0) console.log(output);
  const detail = counts ? `, ${counts.passed + counts.failed} tests` : '';
  console.log(`${code === 0 ? '✓' : '✗'} ${name} (${seconds} s${detail})`);
}

/** Closes with the count, which decides how the program ends. */
export function conclude() {
  console.log(`${totals.passed} passed, ${totals.failed} failed`);
  process.exitCode = totals.failed === 0 ? 0 : 1;
}

function readCounts(file) {
  try {
    const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(file, 'utf8'));
    return { passed: numPassedTests, failed: numFailedTests };
  } catch {
    return undefined;
  }
}

function run(args) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, args, {
      cwd: root,
      stdio: ['ignore', 'pipe', 'pipe'],
      env: { ...process.env, NG_CLI_ANALYTICS: 'false', NG_BUILD_TYPE_CHECK: '0' },
    });
    let output = '';
    child.stdout.on('data', (chunk) => (output += chunk));
    child.stderr.on('data', (chunk) => (output += chunk));
    child.on('close', (code) => resolve({ code, output }));
  });
}
