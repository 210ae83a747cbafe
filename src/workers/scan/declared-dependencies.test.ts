/*
 * Writes small projects into a temporary folder and checks what declaredDependencies and
 * fileStates read from them. Each test gets a folder of its own, which is removed afterwards. The
 * cases cover the manifest formats one by one, then the folders that are not entered, then paths
 * that lead out of the project.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { afterEach, beforeEach, expect, test } from 'vitest';

import { declaredDependencies } from './declared-dependencies';
import { fileStates } from './file-states';

let root: string;
beforeEach(() => void (root = mkdtempSync(join(tmpdir(), 'orvane-capsule-'))));
afterEach(() => rmSync(root, { recursive: true }));

function write(path: string, text: string): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text);
}

// The last column joins the packages as name@version in the order they are returned, which is by
// name and not by place in the file. The pom.xml case ends with a version outside any dependency,
// which must not be taken for one.
test.each([
  ['package.json', '{"dependencies":{"a":"^1"},"devDependencies":{"b":"2"}}', 'a@^1 b@2:tool'],
  ['package.json', '{"dependencies":', ''],
  [
    'pom.xml',
    '<dependency>\n<groupId>g</groupId><artifactId>a</artifactId></dependency><dependency><artifactId>b</artifactId><version>1</version></dependency><version>9</version>',
    'b@1 g:a@managed',
  ],
  ['build.gradle.kts', 'implementation("g:a:1.2")\napi \'g:b\'', 'g:a@1.2 g:b@managed'],
  [
    'requirements.txt',
    "# no\n-r other.txt\nflask >= 2.0 ; python_version > '3'\nx\n",
    'flask@>=2.0 x@unpinned',
  ],
  [
    'pyproject.toml',
    '[project]\ndependencies = [\n "uvicorn[standard]>=0.2",\n \'x\',\n]\nother = ["y"]',
    'uvicorn[standard]@>=0.2 x@unpinned',
  ],
  [
    'go.mod',
    'module example.com/m\nrequire github.com/a/b v1.2.3\nrequire (\n\tx.org/y v0.1 // indirect\n)',
    'github.com/a/b@v1.2.3 x.org/y@v0.1',
  ],
  [
    'Cargo.toml',
    '[package]\nversion = "9"\n[dependencies]\na = "1"\nb = { features = ["x"], version = "2" }\n[dev-dependencies]\nc = "3"',
    'a@1 b@2',
  ],
  ['App.csproj', '<PackageReference Include="A" Version="1" />', 'A@1'],
])('%s names packages', (path, text, packages) => {
  write(path, text);
  const found = declaredDependencies(root).map(
    ({ name, version, type }) => `${name}@${version}${type === 'tool' ? ':tool' : ''}`,
  );
  expect(found.join(' ')).toBe(packages);
});

test('what was installed or lies too deep declares nothing', () => {
  const text = '{"dependencies":{"a":"1"}}';
  // The last folder lies on level 5, one below the deepest that is read. The same file in its
  // parent, on level 4, is found further down.
  for (const folder of ['node_modules/x', '.venv', 'a/b/c/d/e'])
    write(`${folder}/package.json`, text);
  expect(declaredDependencies(root)).toEqual([]);
  write('a/b/c/d/package.json', text);
  expect(declaredDependencies(root)).toHaveLength(1);
});

test('only files below the folder are read', () => {
  write('project/a.txt', 'abc');
  write('secret', 'x');
  symlinkSync(join(root, 'secret'), join(root, 'project/link'));
  // The secret does exist, so it is missing from the result because of where it lies, whether it
  // is named by a relative path, a link or an absolute path.
  const paths = ['a.txt', 'gone.txt', '../secret', 'link', join(root, 'secret')];
  expect([...fileStates({ root: join(root, 'project'), paths })]).toEqual([
    [
      'a.txt',
      { hash: 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad', bytes: 3 },
    ],
  ]);
});
