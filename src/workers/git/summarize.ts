/*
 * Describes a checkout by its framework, language, entry points, dependencies, scripts and number
 * of files. Manifest and requirements are read as text and nothing of the project is run. A
 * package.json that parses decides the dependencies; otherwise requirements.txt does. The file
 * count walks the folders one by one and is the part that an abort can stop.
 */
import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

import { detectFramework } from '#node/toolchains/detect-framework';
import { findIn, readText } from '#node/toolchains/folder-files';
import type { Framework } from '#shared/worker-calls/build';
import type { RepositorySummary } from '#shared/worker-calls/git';
import { isRecord, parseJson } from '#shared/workflow/json-value';

import { checkoutFolder } from './checkout-folder';

/**
 * The summary lists those that exist in this order, not in the order of the disk.
 */
const ENTRY_POINTS = [
  'src/main.ts',
  'src/index.ts',
  'src/main.py',
  'main.py',
  'app.py',
  'manage.py',
  'index.js',
  'server.js',
];
const MAX_DEPENDENCIES = 100;
/**
 * The root has depth 0, so files up to eight folders down are counted.
 */
const MAX_DEPTH = 8;

/**
 * Frameworks that are not listed fall back on whether there is a package.json.
 */
const LANGUAGES: Partial<Record<Framework, string>> = {
  Angular: 'TypeScript/JavaScript',
  React: 'TypeScript/JavaScript',
  Vue: 'TypeScript/JavaScript',
  'Next.js': 'TypeScript/JavaScript',
  NestJS: 'TypeScript/JavaScript',
  Express: 'TypeScript/JavaScript',
  Python: 'Python',
  Django: 'Python',
  Flask: 'Python',
  FastAPI: 'Python',
};

/** What a checkout holds, in short. Whatever cannot be read counts as missing. */
export async function summarize(
  workspaceDir: string,
  signal: AbortSignal,
): Promise<RepositorySummary> {
  const checkout = checkoutFolder(workspaceDir);
  // Without a checkout folder the workspace itself is described.
  const folder = existsSync(checkout) ? checkout : workspaceDir;
  const framework = detectFramework(folder);
  const manifest = parseJson(readText(folder, 'package.json'));
  // A field that is absent or not an object gives no names, so a manifest of an odd shape does not
  // throw.
  const namesIn = (field: string) =>
    isRecord(manifest) && isRecord(manifest[field]) ? Object.keys(manifest[field]) : [];
  // Even an empty manifest, "{}", keeps requirements.txt out. A package in both fields is listed
  // once, at its place among the runtime dependencies.
  const dependencies =
    manifest === undefined
      ? requirements(folder)
      : [...new Set([...namesIn('dependencies'), ...namesIn('devDependencies')])];
  return {
    framework,
    language: LANGUAGES[framework] ?? (findIn(folder, 'package.json') ? 'JavaScript' : 'Unknown'),
    entryPoints: ENTRY_POINTS.filter((path) => existsSync(join(folder, path))),
    dependencies: dependencies.slice(0, MAX_DEPENDENCIES),
    buildCommands: namesIn('scripts'),
    fileCount: await countFiles(folder, signal),
  };
}

/**
 * Cuts a line at the first "=", "<" or ">", so "requests>=2" becomes "requests". Blank lines drop
 * out.
 */
const requirements = (folder: string): string[] =>
  readText(folder, 'requirements.txt')
    .split('\n')
    .map((line) => line.replace(/[=<>].*/, '').trim())
    .filter(Boolean);

async function countFiles(folder: string, signal: AbortSignal, depth = 0): Promise<number> {
  // Checked once for each folder. An abort rejects the whole count instead of returning a part of
  // it.
  signal.throwIfAborted();
  // A folder that cannot be read adds nothing and does not stop the count.
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  let count = 0;
  for (const entry of entries) {
    if (entry.name === 'node_modules' || entry.name === '.git') continue;
    // A symbolic link is not a directory here: it counts as one file and is not followed, so links
    // cannot lead in circles.
    if (!entry.isDirectory()) count++;
    else if (depth < MAX_DEPTH) {
      count += await countFiles(join(folder, entry.name), signal, depth + 1);
    }
  }
  return count;
}
