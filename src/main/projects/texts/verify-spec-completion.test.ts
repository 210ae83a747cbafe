/*
 * Runs the completion check against real files in a temporary folder and compares its verdict with
 * what a spec asked for. A helper derives the contract from the spec's text and adds evidence of a
 * successful run, and each test changes just the part it is about. The folder is shared but
 * emptied before each test, so a test has to write the files it counts on.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { afterAll, beforeEach, expect, it } from 'vitest';

import { deriveSpecCompletionContract } from './completion-contract';
import { pathsToRemove } from './expected-paths';
import { verifySpecCompletion } from './verify-spec-completion';

const root = mkdtempSync(join(tmpdir(), 'completion-'));
afterAll(() => rmSync(root, { recursive: true }));
// Removes the folder as a whole and creates it again, so no file or link of one test reaches the
// next.
beforeEach(() => {
  rmSync(root, { recursive: true });
  mkdirSync(root);
});

function write(path: string, text: string): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text);
}

/**
 * Asks for one file, one command and one class, so that each can be made to fail by itself.
 */
const SPEC = '# Cart\n## Files\n- `src/cart.ts`\n## Checks\n`npm test`, with a class `Cart`';

type Evidence = Partial<Parameters<typeof verifySpecCompletion>[0]>;

function verify(more: Evidence & { content?: string } = {}) {
  const contract = deriveSpecCompletionContract({
    spec: { id: 'S', specOrder: 1 },
    content: more.content ?? SPEC,
    allSpecs: [],
    rules: [],
    skills: [],
    dependencies: [{ specId: 'D', title: 'Data' }],
  });
  // What a test gives is spread last and replaces the defaults. The default command differs from
  // the spec's `npm test` by `run` and an option, and is still expected to satisfy it.
  return verifySpecCompletion({
    contract,
    workspaceRoot: root,
    after: new Map(),
    changedFiles: ['src/cart.ts'],
    commandEvidence: [{ command: 'npm run test -- --ci', exitCode: 0 }],
    dependencyStatuses: new Map([['D', 'done']]),
    ...more,
  });
}

/**
 * Keeps the order of the checks, so the lists expected below depend on it too.
 */
const failedOf = ({ checks }: Awaited<ReturnType<typeof verify>>) =>
  checks.filter(({ passed }) => !passed).map(({ id }) => id);

it('verifies what is there, and names what is not', async () => {
  write('src/cart.ts', 'export class Cart {}');
  // The summary is compared word for word, so another number of passed checks shows up here.
  expect(await verify()).toMatchObject({
    status: 'verified',
    summary: 'Verified independently with 1 durable file change(s) and 10 passed assurance checks.',
  });

  const failing = await verify({ commandEvidence: [{ command: 'npm test', exitCode: 1 }] });
  expect(failing.status).toBe('failed');
  expect(failedOf(failing)).toEqual(['verification_commands']);

  // Maps a command to the reason why it cannot run here. That makes the result partial, while a
  // command that ran and failed makes it failed.
  const unrunnable = new Map([['npm test', 'no npm here']]);
  const here = await verify({ commandEvidence: [], unrunnableCommands: unrunnable });
  expect(here.status).toBe('partially_verified');
  expect(failedOf(here)).toEqual(['verification_commands_unrunnable']);

  // `Carts` contains `Cart`, but just as a part of a longer name, which must not count.
  write('src/cart.ts', 'export class Carts {}');
  expect(failedOf(await verify())).toEqual(['required_symbols']);
  // The file still lacks the class, so this also shows that an unfinished dependency outweighs a
  // failed check.
  expect(await verify({ dependencyStatuses: new Map() })).toMatchObject({ status: 'blocked' });
});

it('takes the end of a file for work where the spec asks for it alone', async () => {
  // Neither file is written, so both are absent from the disk. The spec gives up the first as a
  // whole but wants just a part of the second gone, so the absence of `src/cart.ts` is a failure.
  const content = 'Delete the unused `src/legacy.js`. Remove the total from `src/cart.ts`.';
  const filesToRemove = pathsToRemove(content);
  const deleting = (...changedFiles: string[]) => verify({ content, filesToRemove, changedFiles });
  expect(failedOf(await deleting('src/legacy.js'))).toEqual([]);
  expect(failedOf(await deleting('src/legacy.js', 'src/cart.ts'))).toEqual(['non_empty_output']);
});

it('accepts neither empty files nor none', async () => {
  write('src/cart.ts', '');
  expect(failedOf(await verify())).toEqual([
    'non_empty_output',
    'expected_deliverables',
    'required_symbols',
  ]);
  // This spec names no file and no class, so the checks on deliverables and symbols have nothing
  // to miss.
  expect(failedOf(await verify({ content: '# A', changedFiles: [] }))).toEqual([
    'persisted_changes',
    'non_empty_output',
  ]);
});

it('looks at nothing outside the folder', async () => {
  // `out/x.ts` looks like a path within the folder, but the link leads out of it; `../y.ts` leaves
  // it openly. Both have to be refused and left out of the changed files.
  symlinkSync(tmpdir(), join(root, 'out'));
  const outside = await verify({ content: '# A', changedFiles: ['out/x.ts', '../y.ts'] });
  expect(outside.checks[0]).toMatchObject({ passed: false, paths: ['../y.ts', 'out/x.ts'] });
  expect(outside.changedFiles).toEqual([]);
});

it('reads JSON as the program that it is for', async () => {
  // Has comments and trailing commas, and a `//` within a string that is no comment. The same text
  // has to pass as a TypeScript configuration and fail as `package.json`, which is strict JSON.
  const relaxed = '{\n  // strict\n  "a": "//", /* b */\n  "c": [1,],\n}';
  write('tsconfig.app.json', relaxed);
  write('package.json', relaxed);
  const changedFiles = ['tsconfig.app.json', 'package.json'];
  const { checks } = await verify({ content: '# A', changedFiles });
  expect(checks.find(({ id }) => id === 'structured_file_syntax')).toMatchObject({
    passed: false,
    paths: ['package.json'],
  });
});
