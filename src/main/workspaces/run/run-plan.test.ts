import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { afterEach, beforeEach, expect, it, test, vi } from 'vitest';

import { findOnPath } from '#node/toolchains/toolchain-path';

import { jvmPlan } from './jvm-plan';
import { resolveProjectRoot } from './project-folder';
import { resolveRunPlan } from './run-plan';
import { detectListeningPort, detectUrl } from './server-address';

vi.mock('#node/toolchains/toolchain-path', () => ({ findOnPath: vi.fn((name: string) => name) }));

let root: string;

beforeEach(() => void (root = mkdtempSync(join(tmpdir(), 'orvane-run-plan-'))));
afterEach(() => rmSync(root, { recursive: true }));

function write(files: Record<string, string>): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), content);
  }
}

const scripts = (...names: string[]) =>
  JSON.stringify({ scripts: Object.fromEntries(names.map((name) => [name, 'run'])) });

it.each<[files: Record<string, string>, plan: object | null]>([
  [
    { 'package.json': scripts('start', 'dev') },
    { label: 'npm run dev', web: true, usePortEnv: true },
  ],
  [
    { 'package.json': scripts('develop'), 'yarn.lock': '' },
    { command: 'yarn develop', web: false },
  ],
  [{ 'package.json': scripts('build'), 'dist/index.html': '' }, { kind: 'static' }],
  [{ 'package.json': '{}', 'server.js': '', 'index.html': '' }, { kind: 'static' }],
  [
    { 'package.json': '{ "dependencies": { "express": "5" } }', 'app.js': '' },
    { command: 'node app.js', web: true },
  ],
  [{ 'requirements.txt': 'Flask==3', 'app.py': '' }, { command: 'flask run --port 4000' }],
  [{ 'requirements.txt': 'fastapi', 'main.py': '' }, { command: 'uvicorn main:app --port 4000' }],
  [{ 'main.py': '' }, { command: 'python main.py', web: false }],
  [{ 'App.CSPROJ': '' }, { command: 'dotnet run' }],
  [{ 'mix.exs': 'deps: [:phoenix]' }, { command: 'mix phx.server', web: true }],
  [{ 'deno.json': '{ "tasks": { "start": "x" } }' }, { command: 'deno task start' }],
  [
    { 'deno.jsonc': '', 'mod.ts': '' },
    { label: 'deno run mod.ts', command: 'deno run -A mod.ts' },
  ],
  [{ 'compose.yaml': '' }, { command: 'docker compose up', web: false }],
  [{ Gemfile: '', 'pyproject.toml': '' }, null],
])('%j is started so', (files, plan) => {
  write(files);
  const found = resolveRunPlan(root, 4000);
  if (plan) expect(found).toMatchObject({ cwd: root, ...plan });
  else expect(found).toBeNull();
});

it.each<[files: Record<string, string>, platform: NodeJS.Platform, plan: object]>([
  [
    { 'pom.xml': '<id>Spring-Boot</id>', mvnw: '' },
    'linux',
    {
      label: './mvnw spring-boot:run',
      command: './mvnw spring-boot:run -Dspring-boot.run.arguments=--server.port=4000',
      expectedPort: 4000,
      usePortEnv: true,
    },
  ],
  [
    {
      'pom.xml': 'spring-boot',
      'src/main/resources/application.yml': 'app:\n  a: 1\nserver:\n  ssl: no\n  port: 9090\n',
    },
    'linux',
    { command: 'mvn spring-boot:run', expectedPort: 9090, usePortEnv: false },
  ],
  [
    { 'pom.xml': '', 'mvnw.cmd': '' },
    'win32',
    { command: expect.stringMatching(/^mvnw.cmd -q package -DskipTests && for \/f /), web: false },
  ],
  [
    { 'build.gradle': '', '.env': 'A=1\nPORT=3000' },
    'linux',
    { command: 'gradle run', expectedPort: 3000 },
  ],
])('%j on %s is started so', (files, platform, plan) => {
  write(files);
  expect(jvmPlan(root, 4000, platform)).toMatchObject(plan);
});

test('Python is started by the name that the machine has for it', () => {
  write({ 'main.py': '' });
  vi.mocked(findOnPath).mockImplementation((name) => (name === 'python3' ? name : undefined));
  expect(resolveRunPlan(root, 4000)).toMatchObject({ command: 'python3 main.py' });
  vi.mocked(findOnPath).mockReset();
});

test('the project is the workspace, its clone, or the only project in it', () => {
  write({ 'node_modules/package.json': '', 'notes/a.txt': '', 'web/index.html': '' });
  expect(resolveProjectRoot(root)).toBe(join(root, 'web'));
  write({ 'api/go.mod': '' });
  expect(resolveProjectRoot(root)).toBe(root);
  write({ 'repo/go.mod': '' });
  expect(resolveProjectRoot(root)).toBe(join(root, 'repo'));
});

it.each<[line: string, url: string | null, port: number | null]>([
  ['  Local: http://0.0.0.0:5173/app (ready)', 'http://localhost:5173/app', null],
  ['Up at http://localhost:3000/, press h', 'http://localhost:3000/', null],
  ['Up (http://localhost:3000/a(1)/) now', 'http://localhost:3000/a(1)/', null],
  ['Tomcat started on port 8080 (http)', null, 8080],
  ['listening on port 3000', null, 3000],
  ['listening on port 79', null, null],
  ['port: 4000 is ready', null, 4000],
  ['see https://example.org/port', null, null],
])('reads %j', (line, url, port) => {
  expect([detectUrl(line), detectListeningPort(line)]).toEqual([url, port]);
});
