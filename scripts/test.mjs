// Runs every check side by side, prints the output of those that failed, and closes with the count.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { requireBrowser } from './browser.mjs';
import { buildStale } from './build.mjs';
import { bin, check, conclude, format, lintAndTypes, root, windowTypes } from './checks.mjs';
import { installPackages } from './debian.mjs';

const reports = join(root, 'dist/reports');
const reportTo = (file) => join(reports, file);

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

/** Checks that run at once. */
const checks = [
  format('.'),
  ...lintAndTypes,
  windowTypes,
  {
    name: 'unit tests',
    args: vitest('!flows', reportTo('unit.json')),
    report: reportTo('unit.json'),
  },
];

/** Those that open browsers, one after the other beside the rest. */
const checksWithWindows = [
  { name: 'window tests', args: windowTests(reportTo('ui.json')), report: reportTo('ui.json') },
  { name: 'flows', args: vitest('flows', reportTo('flows.json')), report: reportTo('flows.json') },
];

/** The packages with servers for the tests, and where Debian puts each. */
const SERVERS = {
  postgresql: '/usr/lib/postgresql',
  'mariadb-server': '/usr/sbin/mariadbd',
  'dovecot-imapd': '/usr/sbin/dovecot',
  'exim4-daemon-light': '/usr/sbin/exim4',
};
const missingServers = () => Object.keys(SERVERS).filter((name) => !existsSync(SERVERS[name]));

process.env.ORVANE_BROWSER ??= requireBrowser();
// Some flows open windows on a display that nobody sees, and close them as a user does.
const missing = ['Xvfb', 'openbox', 'wmctrl'].filter((name) => spawnSync(name, ['-help']).error);
if (process.platform === 'linux' && missing.length > 0) {
  installPackages(...missing.map((name) => name.toLowerCase()));
}
if (missingServers().length > 0) installPackages(...missingServers());
rmSync(reports, { recursive: true, force: true });
mkdirSync(reports, { recursive: true });
await buildStale();
const inWindows = async () => {
  for (const each of checksWithWindows) await check(each);
};
await Promise.all([...checks.map(check), inWindows()]);

for (const name of missingServers()) {
  console.log(`Left out: the tests with ${name}, which is not installed.`);
}
conclude();
