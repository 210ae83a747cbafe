/*
 * Writes the files of each row into a fresh folder and checks which adapter `selectAdapter` picks
 * and which commands it gives, without running any. Rows that name no framework leave it to be
 * detected from the files. `Elm` has no adapter of its own, so that row shows the fallback to the
 * files.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { expect, it, onTestFinished } from 'vitest';

import { selectAdapter } from './adapters';

/**
 * Makes the text of a `package.json`: `scripts('lint')` gives `{"scripts":{"lint":"x"}}`. The
 * command `x` does not mention `tsc`, so it cannot make the type check required.
 */
const scripts = (...names: string[]) =>
  JSON.stringify({ scripts: Object.fromEntries(names.map((name) => [name, 'x'])) });

/** Optional steps stand in parentheses. */
it.each<[files: Record<string, string>, adapter: string, commands: string[], framework?: string]>([
  [{}, 'Generic', ['true']],
  [
    { 'vat.py': '', 'test_vat.py': 'import unittest\ndef test_a' },
    'Python',
    ['python -m compileall -q .', 'python -m unittest discover -s . -p "test*.py"'],
  ],
  [
    { 'package.json': scripts('lint'), 'tsconfig.json': '', 'yarn.lock': '' },
    'Node',
    ['yarn install', '(yarn lint)', '(npx tsc --noEmit)'],
  ],
  [
    { 'package.json': '{"devDependencies":{"typescript":"*"}}', 'tsconfig.json': '' },
    'Node',
    ['npm install --no-package-lock', 'npx tsc --noEmit'],
  ],
  [
    {
      'package.json': '{"devDependencies":{"typescript":"*","tsd":"*"}}',
      'tsconfig.json': '',
      'index.js': '',
      'index.d.ts': '',
    },
    'Node',
    ['npm install --no-package-lock', '(npx tsc --noEmit)'],
  ],
  [
    { 'package.json': scripts('build', 'test'), 'package-lock.json': '' },
    'React/Vue/Next',
    ['npm install', 'npm run build', 'npm run test'],
    'Vue',
  ],
  [
    { 'package.json': '{"scripts":{"test":"echo \\"Error: no test specified\\" && exit 1"}}' },
    'Node',
    ['npm install --no-package-lock'],
  ],
  [{ 'package.json': '{', 'pnpm-lock.yaml': '' }, 'Node', ['pnpm install'], 'Elm'],
  [
    { 'requirements.txt': '', 'pyproject.toml': '' },
    'Python',
    ['pip install -r requirements.txt', 'python -m compileall -q .'],
  ],
  [{}, 'Python', ['python -m compileall -q .'], 'Django'],
  [{ 'manage.py': '' }, 'Python', ['python -m compileall -q .', 'python manage.py test']],
  [
    { 'pyproject.toml': '', 'test_a.py': 'import unittest\ndef test_a' },
    'Python',
    [
      'pip install .',
      'python -m compileall -q .',
      'python -m unittest discover -s . -p "test*.py"',
    ],
  ],
  [
    { 'requirements.txt': '', 'tests/a_test.py': 'def test_a(): pass' },
    'Python',
    [
      'pip install -r requirements.txt',
      'python -m compileall -q .',
      '(python -m pip install -q pytest)',
      'python -m pytest -q',
    ],
  ],
  [{ 'go.mod': '' }, 'Go', ['go mod download', 'go build ./...', 'go test ./...']],
  [{ 'Cargo.toml': '' }, 'Rust', ['cargo build', 'cargo test']],
  [{ 'pom.xml': '', mvnw: '' }, 'Java (Maven)', ['./mvnw -B -q compile', './mvnw -B -q test']],
  [
    { 'build.gradle': '' },
    'Java (Gradle)',
    ['gradle build -x test --console=plain', 'gradle test --console=plain'],
  ],
  [
    { 'App.csproj': '' },
    '.NET',
    ['dotnet restore', 'dotnet build --nologo', 'dotnet test --nologo'],
  ],
  [
    { 'composer.json': '{}', 'phpunit.xml': '' },
    'PHP',
    ['composer install --no-interaction --no-progress', '(php -l index.php)', 'vendor/bin/phpunit'],
  ],
  [{ Gemfile: '', Rakefile: '', test: '' }, 'Ruby', ['bundle install', 'bundle exec rake test']],
  [{ Gemfile: '' }, 'Ruby', ['bundle install', '(bundle exec rake test)']],
])('%j is built as %s by %j', (files, adapter, commands, framework) => {
  // The search for an installed `typescript` climbs through all parent folders. The row that
  // expects `(npx tsc --noEmit)` after `yarn lint` therefore relies on there being none in a
  // `node_modules` above the temporary folder.
  const folder = mkdtempSync(join(tmpdir(), 'orvane-adapters-'));
  // Registered before the files are written, so the folder goes even when a later line fails.
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const [name, text] of Object.entries(files)) {
    // Names such as `tests/a_test.py` need their parent folder first. For plain names the folder
    // exists already, which `recursive` accepts.
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
  const { name, steps } = selectAdapter(framework, folder);
  expect(name).toBe(adapter);
  // With the parentheses, one comparison covers the commands, their order and which of them may
  // fail. Expected commands such as `true` and `./mvnw` are those of systems other than Windows.
  expect(steps.map(({ command, optional }) => (optional ? `(${command})` : command))).toEqual(
    commands,
  );
});
