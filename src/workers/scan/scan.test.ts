import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { afterEach, expect, test } from 'vitest';

import { hashFiles } from './file-hashes';
import { outputState } from './output-state';
import { projectTree } from './project-tree';
import { extractExports, extractImports, scriptSymbols } from './script-symbols';
import { skippedIn } from './walk';

const folders: string[] = [];
afterEach(() => folders.splice(0).forEach((path) => rmSync(path, { recursive: true })));

function folderWith(files: Readonly<Record<string, string>>): string {
  const root = mkdtempSync(join(tmpdir(), 'orvane-scan-'));
  folders.push(root);
  for (const [path, contents] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), contents);
  }
  return root;
}

test('the tree shows the upper levels, folders first', async () => {
  const root = folderWith({ 'a.ts': '', 'b/c/d/e/f.ts': '', 'b/x.ts': '', 'dist/y.js': '' });
  const lines = (await projectTree(root)).split('\n');
  expect(lines.at(-1)).toBe('a.ts');
  expect(lines).toContain('dist/ …');
  expect(lines.join('\n')).toContain('b/\n  c/\n    d/\n      e/\n  x.ts');
  expect(await projectTree(folderWith({}))).toBe('(empty project)');
  const many = Array.from({ length: 1500 }, (_, index) => [`f${index}`, ''] as const);
  expect(await projectTree(folderWith(Object.fromEntries(many)))).toMatch(/\n… and 500 more$/);
});

test('in a workspace with very many folders, names tell what tools have filled', async () => {
  const root = folderWith({ 'a/b/c/dist/x.js': '', 'a/b/c/src/build/x.js': '' });
  for (let index = 0; index < 10_000; index++) mkdirSync(join(root, `folder-${index}`));
  const isSkipped = await skippedIn(root);
  expect(['a/b/c/dist', 'a/b/c/src/build', 'a/b'].map(isSkipped)).toEqual([true, false, false]);
});

test('a change is seen even if size and time stay the same', async () => {
  const root = folderWith({ a: '1', '.env': '2', 'node_modules/b': '3', c: 'x'.repeat(2_000_001) });
  const longAgo = new Date(2020, 1);
  utimesSync(join(root, 'a'), longAgo, longAgo);
  const before = await hashFiles(root, ['.env']);
  expect([...before.keys()]).toEqual(['a']);
  writeFileSync(join(root, 'a'), '9');
  utimesSync(join(root, 'a'), longAgo, longAgo);
  expect((await hashFiles(root, [])).get('a')).not.toBe(before.get('a'));
});

test('imports and exports are found by their lines', async () => {
  const text = `
import { one,
  two } from './a';
import type X, * as y from "b"
  import 'c';
import 'c';
export { one } from './a';
const z = import('d'); important('e');
export const
export default async function* main() {
export abstract class Base<T> {}
export declare const enum Kind { A }
export default function () {}
export type { X };
`;
  expect(extractImports(text)).toEqual([
    "import { one, two } from './a';",
    'import type X, * as y from "b"',
    "import 'c';",
  ]);
  expect(extractExports(text)).toEqual([
    'export default async function* main() {',
    'export abstract class Base<T> {}',
    'export declare const enum Kind { A }',
  ]);
  const before = process.threadCpuUsage();
  extractImports(`${'import {\n'.repeat(30_000)}${'import '.repeat(1000)}${' '.repeat(30_000)}`);
  expect(process.threadCpuUsage(before).user).toBeLessThan(2_000_000);
});

test('a script project is described until the map is full', async () => {
  const files = {
    'src/A.TS': "import 'x';",
    '.storybook/b.ts': 'export const b = 1;',
    'c.js': '1',
  };
  expect(await scriptSymbols(folderWith(files))).toBe('');
  const project = folderWith({ ...files, 'package.json': '' });
  expect(await scriptSymbols(project)).toBe("### src/A.TS\nimports: import 'x';");
  const long = Array.from({ length: 200 }, (_, index) => `export const name${index} = ${index};\n`);
  const scripts = Array.from({ length: 20 }, (_, index) => [`${index}.ts`, long.join('')] as const);
  const map = await scriptSymbols(
    folderWith({ ...Object.fromEntries(scripts), 'tsconfig.json': '' }),
  );
  expect(map.length).toBeLessThan(8100);
  expect(map.match(/^### /gm)?.length).toBe(Math.floor(8000 / map.indexOf('\n\n')));
});

test('code in a folder "build" of the sources counts as work, what a build made does not', () => {
  const files = { 'src/build/rules.ts': '', 'build/rules.js': '', 'web/dist/a.js': '', 'a.js': '' };
  const paths = [...outputState(folderWith(files)).keys()];
  expect(paths.sort()).toEqual(['a.js', 'src/build/rules.ts']);
});
