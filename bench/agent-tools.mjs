// What the coding agent adds to a command that changes little in a repository of 5,000 files, and how
// that grows with the repository and with what changed. Run it with `node bench/agent-tools.mjs`.
import './own-node.mjs';

import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { build } from 'esbuild';

const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-agent-'));
// An exit handler can only do synchronous work, hence rmSync. It also runs when the program
// throws, so a failed round leaves no folder behind.
process.on('exit', () => rmSync(folder, { recursive: true, force: true }));

const source = (path) => join(import.meta.dirname, '../src', path);
const options = { bundle: true, platform: 'node', format: 'esm', outdir: folder };
// The keys of entryPoints become paths below the output folder: scans.js, which is imported below,
// and dist/app/workers/scan.js.
await build({
  ...options,
  entryPoints: {
    scans: source('main/workspaces/files/folder-scans.ts'),
    'dist/app/workers/scan': source('workers/scan/entry.ts'),
  },
});
// Without this, Node would have to guess that the built .js files are ES modules. It and the
// change of folder come before the import, so code that runs on loading finds both in place.
writeFileSync(join(folder, 'package.json'), '{ "type": "module" }');
process.chdir(folder);
const { lookAtFiles } = await import(pathToFileURL(join(folder, 'scans.js')));

const PROTECTED = ['.env', '.env.*', '*.pem', '*.key', 'secrets/**', '.git/**'];
const ROUNDS = 40;
/** Whatever else the machine does only makes it longer. */
const shortest = (times) => Math.min(...times);

/** The look at the workspace after a command that changed some files. */
async function measure(root, changes) {
  const waited = [];
  const busy = [];
  // This look has no earlier one to compare with, so changes left by a previous call of measure
  // are not counted. Its `seen` is JSON text of entries that begin with a path.
  let look = await lookAtFiles(root, PROTECTED);
  const paths = JSON.parse(look.seen)
    .slice(0, changes)
    .map(([path]) => path);
  for (let round = 0; round < ROUNDS; round++) {
    // The round number gives every file new contents each time. Between rounds 0 and 9 the length
    // stays the same, so a look that compared only sizes would miss the change.
    for (const path of paths) writeFileSync(join(root, path), `${round} ${path}`);
    const before = performance.eventLoopUtilization();
    const start = performance.now();
    // Each look is compared with the one before and then becomes the base for the next, so every
    // round counts only its own writes.
    look = await lookAtFiles(root, PROTECTED, look);
    waited.push(performance.now() - start);
    // Given the earlier reading, this returns the difference. The writes came before that reading
    // and are in neither figure.
    busy.push(performance.eventLoopUtilization(before).active);
    if (look.changed !== changes) throw new Error(`${look.changed} changes instead of ${changes}`);
  }
  return { waited: shortest(waited), busy: shortest(busy) };
}

function repository(count) {
  const root = join(folder, `${count}`);
  const text = 'export const value = compute(input, options);\n'.repeat(100);
  // The first 100 files fall into 100 different parts, so they create every folder. Of 5,000 files
  // each part gets 50, of 20,000 it gets 200.
  for (let file = 0; file < count; file++) {
    const part = join(root, 'src', `part${file % 100}`);
    if (file < 100) mkdirSync(part, { recursive: true });
    writeFileSync(join(part, `file${file}.ts`), `${file} ${text}`);
  }
  return root;
}

const usual = repository(5000);
const large = repository(20_000);
const start = performance.now();
await lookAtFiles(usual, PROTECTED);
const first = performance.now() - start;

const one = await measure(usual, 1);
const hundred = await measure(usual, 100);
const many = await measure(large, 1);
const times = (value, other) => `${(value / other).toFixed(1)} times`;
console.log(`after a command in 5000 files: ${one.waited.toFixed(1)} ms (at most 50)`);
console.log(`of this the main loop is busy for ${one.busy.toFixed(1)} ms`);
console.log(`the first look takes ${times(first, one.waited)} as long, at the start of a session`);
console.log(`four times the files: ${times(many.waited, one.waited)} as long`);
console.log(`a hundred times the changes: ${times(hundred.waited, one.waited)} as long`);
process.exit();
