// Installs the packages when they are missing or out of date. It runs before anything is
// installed, on whatever Node the machine has, so it uses nothing but Node's own modules.
// With --unless-open, an Orvane that is open keeps the packages that it runs on.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, isAbsolute, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';

import { isOpen } from './open-instance.mjs';

/** What Orvane runs on, where it does not bring a Node of its own. */
const OLDEST_NODE = 24;

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const packages = join(root, 'node_modules');
const marker = join(packages, '.installed');
const ownNode = join(packages, '.bin/node');
const isWindows = process.platform === 'win32';

/** These hold whatever the user's own settings of npm say. */
const OPTIONS = [
  '--include=dev',
  '--include=optional',
  '--engine-strict=false',
  '--loglevel=error',
  '--no-audit',
  '--no-fund',
];

const wanted = createHash('sha256')
  .update(readFileSync(join(root, 'package-lock.json')))
  .update(`${process.platform} ${process.arch}`)
  .digest('hex');
const isCurrent = existsSync(marker) && readFileSync(marker, 'utf8') === wanted;

if (!isCurrent && !(process.argv.includes('--unless-open') && (await isOpen()))) {
  console.log('Installing packages …');
  const node = moveOutOfPackages(process.execPath);
  const npm = process.env.npm_execpath;
  const [command, prefix] = npm ? [node, [npm]] : ['npm', []];
  const result = spawnSync(command, [...prefix, 'ci', ...OPTIONS], {
    cwd: root,
    stdio: 'inherit',
    shell: !npm && isWindows,
  });
  if (node !== process.execPath && !existsSync(process.execPath)) {
    // The command "orvane" names it, and has to work the next time.
    mkdirSync(dirname(process.execPath), { recursive: true });
    renameSync(node, process.execPath);
  }
  if (result.status !== 0) {
    console.error('The packages could not be installed. Check the network and try again.');
    process.exit(1);
  }
  // Some systems cannot run it, and it would stand before a Node that they can.
  if (!isWindows && spawnSync(ownNode, ['--version']).status !== 0)
    rmSync(ownNode, { force: true });
  writeFileSync(marker, wanted);
}

if (Number.parseInt(process.versions.node, 10) < OLDEST_NODE && !existsSync(ownNode)) {
  console.error(
    `Orvane needs Node ${OLDEST_NODE} or newer on this system. Install it and start again.`,
  );
  process.exit(1);
}

/** Windows deletes no program that runs, but lets it move. Answers where the program is then. */
function moveOutOfPackages(program) {
  const place = relative(packages, program);
  if (!isWindows || place.startsWith('..') || isAbsolute(place)) return program;
  const folder = join(root, 'dist/earlier-node');
  try {
    rmSync(folder, { recursive: true, force: true });
  } catch {
    // One of them still runs.
  }
  mkdirSync(folder, { recursive: true });
  const moved = join(folder, `node-${process.pid}.exe`);
  renameSync(program, moved);
  return moved;
}
