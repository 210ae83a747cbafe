// Runs every check side by side, prints the output of those that failed, and closes with the count.
import { spawn, spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { requireBrowser } from './browser.mjs';
import { buildStale } from './build.mjs';
import { installPackages } from './debian.mjs';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const reports = join(root, 'dist/reports');
const bin = (path) => join(root, 'node_modules', path);

const reportTo = (file) => join(reports, file);

const tsc = [bin('typescript/bin/tsc'), '-p'];
const vitest = (project, report) => [
  bin('vitest/vitest.mjs'),
  'run',
  `--project=${project}`,
  '--reporter=default',
  '--reporter=json',
  `--outputFile=${report}`,
];
const windowTests = (report) => [
  bin('@angular/cli/bin/ng.js'),
  'test',
  '--watch=false',
  '--progress=false',
  '--reporters=default',
  '--reporters=json',
  `--output-file=${report}`,
];

/** Checks that run at once. A check with a `report` counts its tests, any other counts as one. */
const checks = [
  { name: 'format', args: [bin('prettier/bin/prettier.cjs'), '--check', '--log-level=warn', '.'] },
  { name: 'lint', args: [bin('oxlint/bin/oxlint'), '--quiet'] },
  { name: 'types of programs', args: [...tsc, '.'] },
  { name: 'types of shared code', args: [...tsc, 'src/shared'] },
  { name: 'types of the bridge', args: [...tsc, 'src/bridge'] },
  { name: 'types of the dialogs', args: [...tsc, 'src/desktop/dialogs/page'] },
  {
    name: 'unit tests',
    args: vitest('unit', reportTo('unit.json')),
    report: reportTo('unit.json'),
  },
  { name: 'window tests', args: windowTests(reportTo('ui.json')), report: reportTo('ui.json') },
];

/** Journeys in real windows: they measure time-outs, so they run when the machine is quiet. */
const flows = {
  name: 'flows',
  args: vitest('flows', reportTo('flows.json')),
  report: reportTo('flows.json'),
};

const totals = { passed: 0, failed: 0 };

async function check({ name, args, report }) {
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
      env: { ...process.env, NG_CLI_ANALYTICS: 'false' },
    });
    let output = '';
    child.stdout.on('data', (chunk) => (output += chunk));
    child.stderr.on('data', (chunk) => (output += chunk));
    child.on('close', (code) => resolve({ code, output }));
  });
}

process.env.ORVANE_BROWSER ??= requireBrowser();
// Some flows open windows on a display that nobody sees, and close them as a user does.
const missing = ['Xvfb', 'openbox', 'wmctrl'].filter((name) => spawnSync(name, ['-help']).error);
if (process.platform === 'linux' && missing.length > 0) {
  installPackages(...missing.map((name) => name.toLowerCase()));
}
rmSync(reports, { recursive: true, force: true });
mkdirSync(reports, { recursive: true });
await buildStale();
await Promise.all(checks.map(check));
await check(flows);

console.log(`${totals.passed} passed, ${totals.failed} failed`);
process.exitCode = totals.failed === 0 ? 0 : 1;
