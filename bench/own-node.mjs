// Each program here imports this first: it then runs on the application's own Node, whatever Node the
// machine has.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';

const node = join(import.meta.dirname, '../node_modules/.bin/node');
const shell = process.platform === 'win32';
const run = (args, options) => {
  const { status, error, stdout } = spawnSync(node, args, { shell, encoding: 'utf8', ...options });
  if (error) throw error;
  return { status, text: stdout?.trim() };
};

if (run(['-v']).text !== process.version) {
  process.exit(run(process.argv.slice(1), { stdio: 'inherit' }).status ?? 1);
}
