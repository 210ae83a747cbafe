import { isProtectedPath } from '#shared/agent/path-patterns';
import { DEFAULT_PROTECTED_PATHS } from '#shared/agent/policy';
import { isImplementationFile } from '#shared/implementation-files';

import { itemText, specLines } from './spec-lines';
import { specSentences } from './spec-sentences';

export interface ExpectedPath {
  readonly path: string;
  /** The text in which it was found. */
  readonly source: string;
}

const MAX_EXPECTED_PATHS = 100;

const DELIVERABLES = /\b(?:files?|deliverables?|expected outputs?)\b/i;

/** A text that says what to build names such files too: these count where a list promises them. */
const DOCUMENT_RE = /\.(?:txt|mdx?|rst|adoc|csv|tsv|svg|ini|cfg|conf)$/i;
const NO_OUTPUT = /^(?:specs|skills|\.git|node_modules|dist|build|target|coverage)\//i;

const CODE_SPAN = /`([^`\n]{1,260})`/g;
const BARE_PATH =
  /(?<!\S)(?:[\w.@+-]+[\\/])+[\w.@+-]*\.[A-Za-z](?:[\w.-]{0,14}\w)?(?=$|[\s),.;:])/g;

/** Words that ask for a file, and those behind which others are only spoken of. A path has none of them. */
const ORDER = /(?<!\S)(?:creat(?:es?|ing)|writ(?:es?|ing)|add(?:s|ing)?)(?=[\s:])/i;
const NO_ORDER =
  /(?<!\S)(?:(?:can)?not|never|without|from|reads?|delet(?:es?|ing)|removes?)\s|n['’]t\s/i;

const REMOVAL = /(?<!\S)(?:delet(?:es?|ing)|remov(?:es?|ing))(?=[\s:])/i;
const NO_REMOVAL = /(?<!\S)(?:(?:can)?not|never|without|from|in)\s|n['’]t\s/i;

/** The files that a spec is to write: those of its section about files, or else those that it asks for. */
export function extractExpectedPaths(content: string): ExpectedPath[] {
  const listed = pathsOfSection(content);
  if (listed.length > 0) return listed;
  return pathsBehind(content, ORDER, NO_ORDER);
}

/** The files that a spec asks to delete. */
export const pathsToRemove = (content: string): string[] =>
  pathsBehind(content, REMOVAL, NO_REMOVAL).map(({ path }) => path);

/** The files that sentences name behind the one, and not behind the other. */
function pathsBehind(content: string, order: RegExp, noOrder: RegExp): ExpectedPath[] {
  const orders = specSentences(content).map(({ intro, text }) => {
    const sentence = `${intro} ${text}`;
    const start = sentence.search(order);
    if (start < 0 || noOrder.test(sentence.slice(0, start))) return '';
    return sentence.slice(start).split(noOrder, 1).join('');
  });
  return pathsIn(orders.join('\n'), looksLikeImplementationFile);
}

/** The files that a spec is about: those of its section about files, or else all that it names. */
export function namedPaths(content: string): ExpectedPath[] {
  const listed = pathsOfSection(content);
  return listed.length > 0 ? listed : pathsIn(content, looksLikeImplementationFile);
}

function pathsOfSection(content: string): ExpectedPath[] {
  const section = deliverableSectionRange(content);
  return section ? listedPaths(content.slice(section.bodyStart, section.end)) : [];
}

/** The files that a section promises: code, or else the documents of its list. */
export function listedPaths(section: string): ExpectedPath[] {
  const code = pathsIn(section, looksLikeImplementationFile);
  if (code.length > 0) return code;
  const items = specLines(section).map(({ text }) => itemText(text) ?? '');
  return pathsIn(items.join('\n'), (path) => mayBeWritten(path) && DOCUMENT_RE.test(path));
}

/** Where the section about files stands in the text. */
export function deliverableSectionRange(
  content: string,
): { readonly start: number; readonly bodyStart: number; readonly end: number } | null {
  const headings = specLines(content).filter(({ heading }) => heading);
  const place = headings.findIndex(({ heading }) => DELIVERABLES.test(heading?.title ?? ''));
  const found = headings[place];
  if (!found) return null;
  return {
    start: found.start,
    bodyStart: found.start + found.text.length,
    end: headings[place + 1]?.start ?? content.length,
  };
}

function pathsIn(text: string, isExpected: (path: string) => boolean): ExpectedPath[] {
  const found = new Map<string, ExpectedPath>();
  const mentions = [
    ...text.matchAll(CODE_SPAN).map(([source, path = '']) => ({ source, path })),
    ...text.matchAll(BARE_PATH).map(([path]) => ({ source: path, path })),
  ];
  for (const { source, path: written } of mentions) {
    const path = normalizeRelativePath(written.replace(/^['"]|['"]$/g, ''));
    const key = path.toLowerCase();
    if (found.has(key) || !isExpected(path)) continue;
    found.set(key, { path, source: source.slice(0, 300) });
    if (found.size === MAX_EXPECTED_PATHS) break;
  }
  return [...found.values()];
}

export const normalizeRelativePath = (path: string): string =>
  path
    .trim()
    .replaceAll('\\', '/')
    .replace(/^\.\//, '')
    .replace(/^\/+|(?<!\/)\/+$/g, '');

/** Whether an agent may write there. It may write no protected file. */
function mayBeWritten(path: string): boolean {
  if (!path || path.startsWith('/') || path.includes('..') || /[:*?<>|]/.test(path)) return false;
  return !NO_OUTPUT.test(path) && !isProtectedPath(path, DEFAULT_PROTECTED_PATHS);
}

/** Whether a path is one that an agent writes to implement something. */
export function looksLikeImplementationFile(path: string): boolean {
  return mayBeWritten(path) && isImplementationFile(path);
}
