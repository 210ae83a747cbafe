/*
 * Works out from the files in a project's folder how to start it, and starts nothing itself.
 * resolveRunPlan asks a row of detectors in a fixed order, and the first answer wins: Node
 * projects, then jvmPlan, then ready-made pages, then the other toolchains. A detector returns a
 * partial command or undefined, and resolveRunPlan fills in the rest, so a detector must come
 * before any more general one that would match the same folder.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';

import { findIn, mentions, readFields, readText } from '#node/toolchains/folder-files';
import { findOnPath } from '#node/toolchains/toolchain-path';

import type { CommandPlan, Plan } from './command-plan';
import { jvmPlan } from './jvm-plan';

/** How a project is started. */
export type RunPlan = CommandPlan | StaticPlan;

export interface StaticPlan extends Plan {
  readonly kind: 'static';
  readonly serveDir: string;
}

/** What one kind of project needs beside its folder. The command is the label unless it is given. */
type Command = Partial<Pick<CommandPlan, 'command' | 'web' | 'usePortEnv'>> & { label: string };

/** Reads from a project's folder how it is started on a free port. Null when nothing can be. */
export function resolveRunPlan(root: string, port: number): RunPlan | null {
  // The spread comes last so that a detector's own values win over the defaults. `{ label: 'cargo
  // run', usePortEnv: true }` becomes a plan with command `cargo run` and web false, while
  // Django's entry replaces both.
  const toPlan = (found: Command | undefined): CommandPlan | undefined =>
    found && { kind: 'command', cwd: root, command: found.label, web: false, ...found };
  const first = (kinds: readonly Kind[]): CommandPlan | undefined => {
    for (const kind of kinds) {
      const plan = toPlan(kind(root, port));
      if (plan) return plan;
    }
    return undefined;
  };
  // Node comes before static pages because a Vite project, for one, keeps an index.html in its
  // root that needs the dev server. Pages in turn come before the other toolchains: a folder with
  // go.mod and public/index.html is served as a static site.
  return first(NODE) ?? jvmPlan(root, port) ?? staticPlan(root) ?? first(OTHERS) ?? null;
}

function staticPlan(root: string): StaticPlan | undefined {
  const serveDir = findStaticDir(root);
  if (!serveDir) return undefined;
  return { kind: 'static', label: 'Static site', cwd: root, serveDir, web: true };
}

const STATIC_FOLDERS = ['', 'dist', 'build', 'public', 'out', 'www', 'site', 'src'];

/** The folder whose pages can be served as they are. */
export function findStaticDir(root: string): string | null {
  const page = findIn(root, ...STATIC_FOLDERS.map((folder) => join(folder, 'index.html')));
  // The page is relative to the root, and `..` takes its file name off again: for root /p and
  // dist/index.html the result is /p/dist.
  return page === undefined ? null : join(root, page, '..');
}

type Kind = (root: string, port: number) => Command | undefined;

const SCRIPTS = ['dev', 'start', 'serve', 'preview', 'develop'];
const NODE_ENTRIES = ['server.js', 'index.js', 'app.js', 'main.js', 'server.mjs', 'index.mjs'];
const WEB_PACKAGES = [
  '@angular/core',
  'next',
  'react',
  'vue',
  'vite',
  '@nestjs/core',
  'express',
  'astro',
  'svelte',
];

const usesWebPackage = (root: string): boolean =>
  ['dependencies', 'devDependencies']
    .flatMap((field) => readFields(root, 'package.json', field))
    .some((name) => WEB_PACKAGES.includes(name));

const LOCK_FILES = [
  ['bun.lockb', 'bun'],
  ['bun.lock', 'bun'],
  ['pnpm-lock.yaml', 'pnpm'],
  ['yarn.lock', 'yarn'],
] as const;

export function nodePackageManager(root: string): 'bun' | 'pnpm' | 'yarn' | 'npm' {
  return LOCK_FILES.find(([file]) => findIn(root, file))?.[1] ?? 'npm';
}

const NODE: readonly Kind[] = [
  (root) => {
    const present = readFields(root, 'package.json', 'scripts');
    // The order of SCRIPTS decides, not that of package.json: with both start and dev defined, dev
    // is taken.
    const script = SCRIPTS.find((name) => present.includes(name));
    if (!script) return undefined;
    const manager = nodePackageManager(root);
    // pnpm and yarn take a script's name directly, npm does not for names such as dev: the results
    // are `pnpm dev` and `npm run dev`.
    const runner = ['npm', 'bun'].includes(manager) ? `${manager} run` : manager;
    // The name develop alone does not tell of a browser, so it counts as web only beside a known
    // web package; the other four names always do.
    const web = script !== 'develop' || usesWebPackage(root);
    return { label: `${runner} ${script}`, web, usePortEnv: true };
  },
  (root) => {
    const entry = findIn(root, ...NODE_ENTRIES);
    if (!entry || findIn(root, 'index.html') || !isJson(readText(root, 'package.json'))) {
      return undefined;
    }
    return { label: `node ${entry}`, web: usesWebPackage(root), usePortEnv: true };
  },
];

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

/** A kind that the presence of one of some files tells. */
const byFile =
  (files: readonly string[], command: (port: number, root: string) => Command): Kind =>
  (root, port) =>
    findIn(root, ...files) ? command(port, root) : undefined;

/** Many machines know Python by its longer name alone. */
const python = (): string =>
  !findOnPath('python') && findOnPath('python3') ? 'python3' : 'python';

/** The first that fits counts. */
const OTHERS: readonly Kind[] = [
  byFile(['manage.py'], (port) => ({
    label: 'Django dev server',
    command: `${python()} manage.py runserver 127.0.0.1:${port}`,
    web: true,
  })),
  (root, port) => {
    if (!mentions(root, 'requirements.txt', 'fastapi')) return undefined;
    // Without main.py the module is app, so the command begins with either `uvicorn main:app` or
    // `uvicorn app:app`.
    const module = findIn(root, 'main.py') ? 'main' : 'app';
    const command = `uvicorn ${module}:app --port ${port}`;
    return { label: 'Uvicorn (FastAPI)', command, web: true };
  },
  (root, port) =>
    mentions(root, 'requirements.txt', 'flask')
      ? {
          label: 'Flask dev server',
          command: `flask run --port ${port}`,
          web: true,
          usePortEnv: true,
        }
      : undefined,
  (root) => {
    // Reached only when the Django, FastAPI and Flask detectors found nothing, since their
    // projects often have an app.py or main.py too. web is left out and so becomes false.
    const entry = findIn(root, 'app.py', 'main.py');
    return entry ? { label: `${python()} ${entry}`, usePortEnv: true } : undefined;
  },
  byFile(['go.mod'], () => ({ label: 'go run ./...', usePortEnv: true })),
  byFile(['Cargo.toml'], () => ({ label: 'cargo run', usePortEnv: true })),
  (root) =>
    readdirSync(root).some((name) => /\.(csproj|fsproj|sln)$/i.test(name))
      ? { label: 'dotnet run', usePortEnv: true }
      : undefined,
  byFile(['config/application.rb'], (port) => ({
    label: 'Rails server',
    command: `bundle exec rails server -p ${port}`,
    web: true,
  })),
  byFile(['artisan'], (port) => ({
    label: 'Laravel server',
    command: `php artisan serve --port=${port}`,
    web: true,
  })),
  byFile(['composer.json', 'index.php'], (port) => ({
    label: `php -S 127.0.0.1:${port}`,
    web: true,
  })),
  byFile(['mix.exs'], (_port, root) =>
    mentions(root, 'mix.exs', ':phoenix')
      ? { label: 'mix phx.server', web: true, usePortEnv: true }
      : { label: 'mix run', command: 'mix run --no-halt', usePortEnv: true },
  ),
  byFile(['deno.json', 'deno.jsonc'], (_port, root) => {
    const tasks = readFields(root, 'deno.json', 'tasks');
    const task = ['dev', 'start', 'serve'].find((name) => tasks.includes(name));
    if (task) return { label: `deno task ${task}`, usePortEnv: true };
    // Used when none of the three tasks is defined. main.ts is named even if no such file is
    // found, so that the command is complete.
    const entry = findIn(root, 'main.ts', 'server.ts', 'mod.ts') ?? 'main.ts';
    return { label: `deno run ${entry}`, command: `deno run -A ${entry}`, usePortEnv: true };
  }),
  byFile(['build.sbt'], () => ({ label: 'sbt run', usePortEnv: true })),
  byFile(['project.clj'], () => ({ label: 'lein run', usePortEnv: true })),
  byFile(['pubspec.yaml'], () => ({ label: 'dart run', usePortEnv: true })),
  byFile(['Package.swift'], () => ({ label: 'swift run', usePortEnv: true })),
  byFile(['compose.yaml', 'compose.yml', 'docker-compose.yml', 'docker-compose.yaml'], () => ({
    label: 'docker compose up',
  })),
];
