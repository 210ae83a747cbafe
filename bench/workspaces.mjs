// How long workspaces take to answer, compared with the bare tools: the index of all files with
// ripgrep's, the output of a terminal with a pseudo-terminal's, and completions in a larger project.
import './own-node.mjs';

import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import * as pseudoTerminals from '@lydell/node-pty';
import { rgPath } from '@vscode/ripgrep';
import { build } from 'esbuild';

const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-'));
// These are set before the bundle is imported, so modules that read them while loading find them.
process.env.ORVANE_E2E_TEST = '1';
process.env.ORVANE_SMOKE_USER_DATA = join(folder, 'data');
process.env.ORVANE_LOG_SILENT = '1';
process.env.ORVANE_TERMINAL_SHELL = '/bin/sh';

/**
 * The bundle lies within the project because its packages stay external and are looked up from
 * where it stands.
 */
const outfile = join(import.meta.dirname, '../dist/bench/workspaces.mjs');
await build({
  stdin: {
    resolveDir: join(import.meta.dirname, '../src'),
    contents: `
      export { eventBus } from './main/core/event-bus';
      export { initDatabase } from './main/database/client';
      export { indexFiles } from './main/workspaces/files/file-index';
      export { terminalService } from './main/workspaces/terminal/terminal-service';
      export { LanguageSession } from './workers/language/session';
    `,
  },
  bundle: true,
  format: 'esm',
  platform: 'node',
  packages: 'external',
  outfile,
});
/**
 * All of these come from one bundle and share its modules, so the bus listened to below is the one
 * that the terminal service reports to.
 */
const { eventBus, initDatabase, indexFiles, terminalService, LanguageSession } = await import(
  outfile
);
initDatabase({ filePath: join(folder, 'orvane.db') });

/** The middle of several runs, in milliseconds. */
async function median(times, run) {
  // `run` is told the number of its round, which the completions use to make each text different.
  // Of 5 rounds the result is the third shortest, of 15 the eighth.
  const durations = [];
  for (let i = 0; i < times; i++) {
    const started = performance.now();
    await run(i);
    durations.push(performance.now() - started);
  }
  return durations.sort((a, b) => a - b)[Math.floor(times / 2)];
}

function report(name, own, bare, tool, goal) {
  const ratio = (own / bare).toFixed(2);
  const times = `${own.toFixed(0)} ms, ${ratio} times ${tool}`;
  console.log(`${name}: ${times}, goal: at most ${goal}`);
}

function fill(root, files, textOf) {
  for (let file = 0; file < files; file++) {
    // There are 50 parts with 50 groups each. The first 2,500 files meet each of these folders
    // once, so only they create one; file 2,600 lands in `part0/group2`, which file 100 has made.
    const place = join(root, `part${file % 50}`, `group${Math.floor(file / 50) % 50}`);
    if (file < 2500) mkdirSync(place, { recursive: true });
    writeFileSync(join(place, `file${file}.ts`), textOf(file));
  }
}

const tree = join(folder, 'tree');
fill(tree, 50_000, () => 'export {};\n');
const listed = await median(5, () => indexFiles(tree));
/**
 * The list of paths is about 1.4 MB long, more than `execFileSync` accepts by default, hence the
 * larger buffer.
 */
const bareList = await median(5, () =>
  execFileSync(rgPath, ['--files', '--no-ignore', '--hidden'], { cwd: tree, maxBuffer: 1e8 }),
);
report('The index of 50,000 files', listed, bareList, 'ripgrep', 1.5);

const text = join(folder, 'text');
const line = 'The quick brown fox jumps over the lazy dog, again and again.\n';
// The line has 62 characters and `repeat` drops the fraction: 806,451 lines, just under 50 MB.
writeFileSync(text, line.repeat(50_000_000 / line.length));
const { terminalId } = await terminalService.create('bench');
let seen = '';
let arrived = () => {};
eventBus.on('event:terminal-output', ({ payload }) => {
  // Keeping the last 20 characters finds a marker that is split between two events, without
  // storing the 50 MB.
  seen = (seen + payload.data).slice(-20);
  if (seen.includes('=END=')) arrived();
});
const shown = await median(3, () => {
  // Forgets the marker of the round before, which would otherwise end this one at its first
  // output.
  seen = '';
  // The terminal also shows the command as it is typed. The quotes in the middle keep `=END=` out
  // of that echo, so that only the output of `echo`, after the whole file, ends the round.
  terminalService.write('bench', terminalId, `cat '${text}'; echo "=E""ND="\r`);
  return new Promise((resolve) => (arrived = resolve));
});
const bareOutput = await median(3, () => {
  const terminal = pseudoTerminals.spawn('cat', [text], {});
  // The output is taken and dropped, which leaves the bare cost of the pseudo-terminal.
  terminal.onData(() => {});
  return new Promise((resolve) => terminal.onExit(resolve));
});
terminalService.kill('bench', terminalId);
report('50 MB in a terminal', shown, bareOutput, 'a pseudo-terminal', 2);

const project = join(folder, 'project');
/**
 * Has to build the same path as `fill`, or the imports between the files lead nowhere. File 499 is
 * `part49/group9/file499`.
 */
const nameOf = (file) => `part${file % 50}/group${Math.floor(file / 50) % 50}/file${file}`;
// Each type refers to the one of the file before, down to `null` in file 0, so the types form a
// chain through all 500 files.
fill(project, 500, (file) => {
  const type = `export interface T${file} { text: string; before: ${file ? `T${file - 1}` : 'null'} }`;
  const before = file ? `import type { T${file - 1} } from '../../${nameOf(file - 1)}';\n` : '';
  return `${before}${type}\nexport declare const v${file}: T${file};\n`;
});
writeFileSync(join(project, 'tsconfig.json'), '{ "include": ["."] }');
const session = new LanguageSession(project);
const file = join(project, `${nameOf(499)}.ts`);
const complete = (run) => {
  // The number in the comment makes the text new in each round, so that an answer for an unchanged
  // file cannot be reused. The text ends after the dot, where the completions are asked for.
  const edited = `import { v498 } from '../../${nameOf(498)}';\n// ${run}\nv498.before.`;
  session.update(file, edited);
  // `v498.before` is a `T497` with the two members `text` and `before`. Checking for both keeps an
  // empty answer from passing as a fast one.
  if (session.completions(file, edited.length).length !== 2) throw new Error('Nothing found.');
};
// The first request is left out of the median, as it also bears the cost of loading the project.
complete('first');
const completed = await median(15, complete);
console.log(`Completions among 500 files: ${completed.toFixed(0)} ms, goal: at most 100 ms`);

// Retries while something in the folder is still busy or being written.
rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
process.exit();
