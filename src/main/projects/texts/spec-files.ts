import { hash } from 'node:crypto';
import { readFile, readdir } from 'node:fs/promises';
import { join, posix } from 'node:path';

import type { ProjectSpec } from '#shared/records/project';

import { specLines } from './spec-lines';

export const SPECS_DIR = 'specs';
export const SPECS_README = 'README.md';

export const SPECS_README_CONTENT = `# Specs

Each Markdown file in this folder is one part of the project for Orvane to build.

- Files build in name order. Start names with a number to control it: \`01-data-model.md\`, \`02-api.md\`.
- Editing a spec after it was built marks it (and the specs after it) to be rebuilt.
- Adding a file adds a spec; deleting a file removes it.
- Only files directly in this folder are specs. This README is ignored.
- A spec that needs others built first can say so at the top of the file:

  \`\`\`
  ---
  depends-on: [01-data-model.md, Authentication]
  ---
  \`\`\`
`;

type Kind = ProjectSpec['kind'];

export interface SpecFile {
  /** Below the project's folder. */
  readonly fileName: string;
  readonly content: string;
}

export const specFolder = (kind: Kind): string => (kind === 'skill' ? 'skills' : SPECS_DIR);

/** The specs of a project as they are on disk; null when its folder of specs cannot be read. */
export async function readSpecFiles(root: string): Promise<SpecFile[] | null> {
  const entries = await readdir(join(root, SPECS_DIR), { withFileTypes: true }).catch(() => null);
  if (!entries) return null;
  const names = entries.filter((entry) => entry.isFile() && isSpecName(entry.name));
  const files: SpecFile[] = [];
  for (const { name } of names) {
    const content = await readFile(join(root, SPECS_DIR, name), 'utf8').catch(() => null);
    // One file that cannot be read says nothing of what the folder holds: nobody removed it.
    if (content === null) return null;
    files.push({ fileName: `${SPECS_DIR}/${name}`, content });
  }
  return files;
}

const isSpecName = (name: string): boolean =>
  /\.md$/i.test(name) && !name.startsWith('.') && name.toLowerCase() !== SPECS_README.toLowerCase();

/** The same for a text that only changed the ends of its lines. */
export const specContentHash = (content: string): string =>
  hash('sha256', content.replace(/\r\n?/g, '\n'));

const MAX_TITLE_LENGTH = 120;
/** A number in front of a name, with all that parts it from the rest. */
const NUMBER_PREFIX = /^\d{1,4}[-_. ]+/;

export function specTitleFrom(content: string, fileName: string): string {
  for (const { heading } of specLines(content)) {
    if (heading?.level !== 1) continue;
    const title = heading.title.replace(/(?<!#)#+$/, '').trim();
    if (title) return title.slice(0, MAX_TITLE_LENGTH);
  }
  const words = posix
    .basename(fileName)
    .replace(/\.md$/i, '')
    .replace(NUMBER_PREFIX, '')
    .replace(/[-_]+/g, ' ')
    .trim();
  return words ? words.charAt(0).toUpperCase() + words.slice(1) : 'Untitled';
}

/** The number that a file's name begins with. */
export function specOrderPrefix(fileName: string): number | null {
  const digits = /^(\d{1,4})[-_. ]/.exec(posix.basename(fileName))?.[1];
  return digits === undefined ? null : Number(digits);
}

/** What stays of a name when its file gets another number. */
export const unnumberedName = (fileName: string): string =>
  posix.basename(fileName).replace(NUMBER_PREFIX, '').toLowerCase();

/** What the name of the next spec begins with. */
export function nextSpecPrefix(fileNames: readonly string[]): string {
  const highest = fileNames.reduce((top, name) => Math.max(top, specOrderPrefix(name) ?? 0), 0);
  return `${String(highest + 1).padStart(2, '0')}-`;
}

export const normalizeSpecTitle = (rawName: string): string =>
  rawName.trim().replace(/\.md$/i, '').trim() || 'Untitled';

export function uniqueSpecTitle(rawName: string, existingTitles: readonly string[]): string {
  const taken = new Set(existingTitles.map((title) => title.trim().toLowerCase()));
  const title = normalizeSpecTitle(rawName);
  let unique = title;
  for (let number = 2; taken.has(unique.toLowerCase()); number++) unique = `${title} ${number}`;
  return unique;
}

/** The specs that have to be built first, as the top of a file names them; null when it says nothing. */
export function specDependsOn(content: string): string[] | null {
  const [first, ...lines] = content.replace(/^\uFEFF/, '').split(/\r?\n/);
  const end = lines.findIndex((line) => /^--- *$/.test(line));
  if (first?.trimEnd() !== '---' || end < 0) return null;
  const front = lines.slice(0, end);
  const place = front.findIndex((line) => /^\s*depends[-_]on *:/i.test(line));
  if (place < 0) return null;
  const inline = front[place]?.replace(/^[^:]*:/, '').trim();
  const items = inline ? inline.replace(/^\[|\]$/g, '').split(',') : listBelow(front, place);
  return items.map(withoutQuotes).filter(Boolean);
}

function listBelow(lines: readonly string[], place: number): string[] {
  const items: string[] = [];
  for (const line of lines.slice(place + 1)) {
    const item = /^\s*-\s*(.+)$/.exec(line)?.[1];
    if (item === undefined) break;
    items.push(item);
  }
  return items;
}

const withoutQuotes = (item: string): string =>
  item
    .trim()
    .replace(/^["']|["']$/g, '')
    .trim();

/**
 * The spec that a reference means: by its file's name, with its number or without, or by its title.
 * Files get other numbers when specs are reordered, so at last the reference's own number is left out.
 */
export function resolveSpecReference<
  Spec extends { readonly fileName: string; readonly title: string },
>(reference: string, specs: readonly Spec[]): Spec | null {
  const wanted = reference
    .trim()
    .toLowerCase()
    .replace(/^specs\//, '')
    .replace(/\.md$/, '');
  if (!wanted) return null;
  const baseName = ({ fileName }: Spec) =>
    posix.basename(fileName).toLowerCase().replace(/\.md$/, '');
  const plainName = (spec: Spec) => baseName(spec).replace(NUMBER_PREFIX, '');
  const unnumbered = wanted.replace(NUMBER_PREFIX, '');
  return (
    specs.find((spec) => baseName(spec) === wanted) ??
    specs.find((spec) => plainName(spec) === wanted) ??
    specs.find(({ title }) => title.trim().toLowerCase() === wanted) ??
    specs.find((spec) => unnumbered !== '' && plainName(spec) === unnumbered) ??
    null
  );
}
