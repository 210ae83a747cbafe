import { existsSync, readFileSync, statSync } from 'node:fs';
import { extname, join } from 'node:path';

import { shortened } from '#shared/text/start-of';

import { skippedIn, walkFiles } from './walk';

const MAX_FILES = 500;
const MAX_LEVEL = 8;
const MAX_FILE_BYTES = 300_000;
const MAX_CHARACTERS = 8000;
const MAX_LINE_CHARACTERS = 200;
const MAX_EXPORTS = 40;
const MAX_IMPORTS = 40;

const SCRIPTS = ['.ts', '.tsx', '.js', '.jsx'];

/** Every part ends where the next begins, so that no text makes the pattern try many ways. */
const IMPORT =
  /^[ \t]*(import\b\s*(?:type\b\s*)?(?:[\w$]+\s*(?:,\s*)?)?(?:(?:\{[^{}]*\}|\*\s*as\s+[\w$]+)\s*)?(?:from\b\s*)?(?:'[^'\n]*'|"[^"\n]*");?)/gm;
const EXPORT =
  /^[ \t]*export[ \t]+(?:default[ \t]+)?(?:declare[ \t]+)?(?:abstract[ \t]+)?(?:async[ \t]+)?(?:function(?:\*[ \t]*|[ \t]+)|(?:class|interface|type|const|let|enum)[ \t]+)[\p{L}_$].*/gmu;

/**
 * What the scripts of a project export and import, so that a model finds its way without reading
 * them all. Empty for other projects.
 */
export async function scriptSymbols(root: string): Promise<string> {
  const isProject = ['package.json', 'tsconfig.json'].some((name) => existsSync(join(root, name)));
  if (!isProject) return '';
  const sections: string[] = [];
  let characters = 0;
  for (const path of scriptsOf(root, await skippedIn(root, MAX_LEVEL))) {
    const section = describeScript(root, path);
    if (!section) continue;
    characters += section.length;
    if (characters > MAX_CHARACTERS) break;
    sections.push(section);
  }
  return sections.join('\n\n');
}

function* scriptsOf(root: string, isSkipped: (path: string) => boolean): Generator<string> {
  const enters = (name: string, path: string) => !name.startsWith('.') && !isSkipped(path);
  let found = 0;
  for (const { path, name } of walkFiles(root, { maxLevel: MAX_LEVEL, enters })) {
    if (!SCRIPTS.includes(extname(name).toLowerCase())) continue;
    yield path;
    if (++found === MAX_FILES) return;
  }
}

function describeScript(root: string, path: string): string | undefined {
  const text = readScript(join(root, path));
  const imports = extractImports(text);
  const exports = extractExports(text);
  if (imports.length + exports.length === 0) return undefined;
  return [
    `### ${path}`,
    ...(imports.length > 0 ? [`imports: ${imports.join(', ')}`] : []),
    ...(exports.length > 0 ? ['exports:', ...exports.map((line) => `  ${line}`)] : []),
  ].join('\n');
}

/** Empty for a file that is too large or cannot be read. */
function readScript(file: string): string {
  try {
    return statSync(file).size <= MAX_FILE_BYTES ? readFileSync(file, 'utf8') : '';
  } catch {
    return '';
  }
}

export function extractImports(text: string): string[] {
  const found = new Set<string>();
  for (const [, statement = ''] of text.matchAll(IMPORT)) {
    found.add(oneLine(statement));
    if (found.size === MAX_IMPORTS) break;
  }
  return [...found];
}

export const extractExports = (text: string): string[] =>
  text
    .matchAll(EXPORT)
    .take(MAX_EXPORTS)
    .map(([line]) => oneLine(line))
    .toArray();

function oneLine(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return shortened(line, MAX_LINE_CHARACTERS);
}
