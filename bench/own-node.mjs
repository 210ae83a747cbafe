// Each program here imports this first: it then runs on the application's own Node, whatever Node the
// machine has.
import { spawnSync } from 'node:child_process';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

const require = createRequire(import.meta.url);
const { version, bin } = require('node/package.json');

if (parseInt(process.versions.node, 10) < parseInt(version, 10)) {
  const node = join(dirname(require.resolve('node/package.json')), bin.node);
  const { status, error } = spawnSync(node, process.argv.slice(1), { stdio: 'inherit' });
  if (error) throw error;
  process.exit(status ?? 1);
}
