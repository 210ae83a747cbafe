/*
 * Describes a folder to a model by a shallow file tree and the beginnings of well-known files, and
 * keeps each description for a minute. The helpers for listing, path checks and masking also serve
 * code that reads other files of the folder. Names are checked when the tree is built, real paths
 * before a file is read, and the text itself is masked before it is cut; a new way to read files
 * needs the same steps in that order.
 */
import type { Dirent } from 'node:fs';
import { opendir, readFile, realpath, stat } from 'node:fs/promises';
import { basename, join, relative, resolve, sep } from 'node:path';

import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { codeBlock } from '#shared/text/code-block';
import { startOf } from '#shared/text/start-of';

import { resolveWithin } from '../security/path-guard';

const KEPT_MS = 60_000;
const MAX_KEPT = 50;

const MAX_DEPTH = 4;
const MAX_TREE_LINES = 80;
/** A folder can hold millions of files. */
const MAX_ENTRIES = 5000;
const SKIPPED = new Set(
  `node_modules .git .svn dist build out __pycache__ .venv venv env target .next .nuxt .turbo coverage
  .cache vendor .idea .vs .gradle .dart_tool .pub-cache`.split(/\s+/),
);
const OWN_FILE = '.orvane.json';

/**
 * Sections follow this order. Where two spellings lead to the same real path, the earlier one
 * gives the heading.
 */
const KEY_FILES = [
  'README.md',
  'readme.md',
  'README.txt',
  'README',
  'package.json',
  'pyproject.toml',
  'setup.py',
  'requirements.txt',
  'Cargo.toml',
  'go.mod',
  'composer.json',
  'pom.xml',
  'build.gradle',
  OWN_FILE,
  'tsconfig.json',
  'Makefile',
];
/**
 * A larger file is left out altogether, while one within this size is read whole and then cut to
 * the characters below.
 */
const MAX_KEY_FILE_BYTES = 100_000;
const MAX_KEY_FILE_CHARS = 2000;

/** Files that hold nothing but secrets. */
const SECRET_FILE_RE =
  /(?:^|[./\\])(?:[^/\\]*\.env(?:\.[^/\\]*)?|[^/\\]*\.(?:pem|key|p12|pfx)|id_rsa|id_ed25519|credentials?\.json|secrets?\.(?:json|ya?ml|toml))$/i;
/**
 * What stands behind such a name is masked even when it looks like an ordinary word. Program code that
 * only says where the value comes from is none.
 */
const SECRET_VALUES =
  /(api[_-]?key|secret|password|token|authorization|credential)["']?\s*[:=]\s*(?!(?:await )?[\w$.]+\(|process\.env)["']?[^"'\s,}]{8,}/gi;

/**
 * Takes a path or a bare name: "config/prod.env" matches, "config/env.ts" does not.
 */
export const isSecretFile = (path: string): boolean => SECRET_FILE_RE.test(path);

/**
 * Holds promises, not finished texts, so that questions arriving during a reading share it. The
 * key is the folder as it was passed, before it is resolved.
 */
const kept = new Map<string, { readonly text: Promise<string>; readonly at: number }>();

/** What a model should know of a project at the first look. Questions follow each other closely. */
export function buildProjectContext(folder: string): Promise<string> {
  const known = kept.get(folder);
  if (known && Date.now() - known.at < KEPT_MS) return known.text;
  const text = describeProject(resolve(folder));
  // A Map lists its keys in the order they were set. Deleting a folder before setting it again
  // moves it to the end, so the first key is the one described longest ago. It only has to go when
  // a new folder meets 50 kept ones; a renewed folder takes its own place.
  const [oldest] = kept.keys();
  if (!kept.delete(folder) && kept.size >= MAX_KEPT && oldest) kept.delete(oldest);
  kept.set(folder, { text, at: Date.now() });
  // A failure is not kept, so the next question tries again. The caller still gets the rejection
  // through the returned promise.
  text.catch(() => kept.delete(folder));
  return text;
}

async function describeProject(root: string): Promise<string> {
  const found = await stat(root).catch(() => undefined);
  if (!found?.isDirectory()) throw new Error('Project context path is not a directory.');
  const tree = await treeOf(root);
  return [
    `## Project Context: ${basename(root)}`,
    `Path: ${root}`,
    '### File Structure',
    codeBlock(tree.join('\n')),
    ...(await readKeyFiles(root)),
  ].join('\n');
}

async function treeOf(root: string): Promise<readonly string[]> {
  const lines: string[] = [];
  const visit = async (folder: string, depth: number): Promise<void> => {
    for (const entry of await entriesOf(folder)) {
      // Lets one line more than the limit in, as the sign that something is left: 80 lines are
      // returned as they are, 81 become 80 and the note.
      if (lines.length > MAX_TREE_LINES) return;
      const path = join(folder, entry.name);
      if (isSecretFile(relative(root, path))) continue;
      // False for a link to a folder, so links are listed like files and never followed, and a
      // circle of links cannot trap the walk.
      const isFolder = entry.isDirectory();
      lines.push(`${'  '.repeat(depth)}${entry.name}${isFolder ? '/' : ''}`);
      // The root is depth 0, so names appear down to the fourth level; a folder there is listed
      // but not opened.
      if (isFolder && depth + 1 < MAX_DEPTH) await visit(path, depth + 1);
    }
  };
  await visit(root, 0);
  if (lines.length <= MAX_TREE_LINES) return lines;
  return [...lines.slice(0, MAX_TREE_LINES), '… (more files not shown)'];
}

/** Folders first, each kind by name. A folder that cannot be read has none. */
export async function entriesOf(folder: string): Promise<Dirent[]> {
  const entries: Dirent[] = [];
  try {
    for await (const entry of await opendir(folder, { bufferSize: 256 })) {
      const isHidden = entry.name.startsWith('.') && entry.name !== OWN_FILE;
      if (!isHidden && !SKIPPED.has(entry.name)) entries.push(entry);
      // Only entries that passed the filter count. The cut comes before sorting, so in a huge
      // folder the file system's order decides which ones stay.
      if (entries.length >= MAX_ENTRIES) break;
    }
  } catch {
    // Also drops what was collected before an error halfway through.
    return [];
  }
  const rank = (entry: Dirent) => (entry.isDirectory() ? 0 : 1);
  return entries.sort((one, other) => rank(one) - rank(other) || (one.name < other.name ? -1 : 1));
}

async function readKeyFiles(root: string): Promise<string[]> {
  const sections: string[] = [];
  const read = new Set<string>();
  for (const name of KEY_FILES) {
    const path = await safePath(root, name);
    // Some systems find "readme.md" under "README.md" too.
    if (!path || read.has(path)) continue;
    read.add(path);
    // Masked before the cut: a secret split at the limit might no longer be recognised. A file
    // that fails to read still gets its heading, with an empty block.
    const text = maskSecrets(await readFile(path, 'utf8').catch(() => ''));
    const shown =
      text.length > MAX_KEY_FILE_CHARS
        ? `${startOf(text, MAX_KEY_FILE_CHARS)}\n... (truncated)`
        : text;
    sections.push(`### ${name}`, codeBlock(shown));
  }
  return sections;
}

/** Where a file really lies, if a model may read it. A link can lead to ".env" or out of the folder. */
export async function safePath(
  root: string,
  name: string,
  maxBytes = MAX_KEY_FILE_BYTES,
): Promise<string | undefined> {
  try {
    const path = await realpath(resolveWithin(root, name));
    // Both sides are real paths. If the root itself were reached through a link, comparing it
    // unresolved would make its own files seem to lie outside.
    const way = relative(await realpath(root), path);
    // A way out of the folder begins with "..", which starts with a dot too, so this test also
    // turns down links that lead to a place above or beside the root.
    const isHidden = way.split(sep).some((part) => part.startsWith('.') && part !== OWN_FILE);
    if (isHidden || isSecretFile(way)) return undefined;
    const found = await stat(path);
    return found.isFile() && found.size <= maxBytes ? path : undefined;
  } catch {
    return undefined;
  }
}

/**
 * The replacement writes a colon whatever stood there: by this pattern "password=correcthorse"
 * becomes "password: [redacted]", while "token = getToken()" stays, being a call.
 */
export const maskSecrets = (text: string): string =>
  redactSensitiveData(text).replace(SECRET_VALUES, '$1: [redacted]');
