import { resolve } from 'node:path';

import { pathTest } from '#shared/agent/path-patterns';
import { DEFAULT_PROTECTED_PATHS } from '#shared/agent/policy';
import { ENGINE_DEFAULTS } from '#shared/engine-defaults';
import { codeBlock } from '#shared/text/code-block';
import { isLongWord, wordsIn } from '#shared/text/words';
import type { StepContext } from '#shared/workflow/step-context';

import { readTextFile, type TextFile } from '../../agents/tools/files/text-file';
import { inputTokensOf, providerContextWindowTokens } from '../../providers/gateway/token-budget';
import { indexFiles } from '../../workspaces/files/file-index';
import { isProtectedPlace } from '../../workspaces/files/protection';
import { importFinder } from './imported-files';

/** What a model sees of the files that it is to change. */
export interface FilesInView {
  /** The section of the request that shows them. */
  readonly section: string;
  /** Those whose whole text it holds, by their paths. */
  readonly whole: ReadonlyMap<string, TextFile>;
  /** Those that the request is about. */
  readonly named: ReadonlySet<string>;
}

interface ViewRequest {
  /** What stands in the request before the files. */
  readonly prompt: string;
  /** The task or the errors. */
  readonly about: string;
  /** Files to show in any case. */
  readonly wanted?: readonly string[];
}

const CHARACTERS_PER_TOKEN = 4;
/** For the instruction and the errors behind the files. */
const INSTRUCTION_LENGTH = 12_000;
const MAX_LENGTH = 120_000;
/** Files that nobody names are shown as long as the whole view stays as short as this. */
const SHORT_LENGTH = 60_000;
const MAX_FILES = 200;
const MAX_LISTED = 500;

/** A model learns nothing from what tools write, unless somebody names it. */
const WRITTEN_BY_TOOLS =
  /(?:-lock\.\w+|\.(?:lockb?|min\.\w+|map|snap|svg|log|csv)|(?:^|\/)attachments\/.*)$/i;

/** Settings of tools, documents, tests and examples: they tell less than the sources. */
const BACKGROUND =
  /(?:^|\/)(?:\.|licen[cs]e|(?:tests?|specs?|__tests__|docs?|examples?|bench\w*)\/)|[._-](?:test|spec|config)\.\w+$|\.(?:mdx?|txt|rst)$/i;

const INTRODUCTION =
  'All files of the repository, then the texts of those that matter here. An existing file can only be changed if its whole text stands below. Tests say what the code has to do.';

/**
 * Reads the files of the folder that the run works in: those that the request is about, what they
 * import, and others while that costs little. Protected files stay out of it.
 */
export async function viewFiles(
  context: StepContext,
  { prompt, about, wanted = [] }: ViewRequest,
): Promise<FilesInView> {
  const folder = context.workspaceDir;
  const isProtected = pathTest(DEFAULT_PROTECTED_PATHS);
  const files = (await indexFiles(folder)).files.filter((file) => !isProtected(file)).toSorted();
  const list = listOf(files);
  const room = Math.min(roomFor(context) - prompt.length - list.length, MAX_LENGTH);
  const whole = new Map<string, TextFile>();
  const texts: string[] = [];
  let length = 0;

  /** Answers the text that is shown. */
  const show = async (file: string, limit: number): Promise<string | undefined> => {
    const path = resolve(folder, file);
    if (await isProtectedPlace(folder, path, DEFAULT_PROTECTED_PATHS)) return undefined;
    const read = await readTextFile(path);
    if (!read || read.isCut || read.text.includes('\0') || !read.encode(read.text))
      return undefined;
    const text = context.redact(read.text);
    if (length + text.length > limit) return undefined;
    length += text.length;
    // What is hidden would be lost with the next version of the file.
    const isWhole = text === read.text;
    if (isWhole) whole.set(file, read);
    const note = isWhole ? [] : ['Secrets are hidden here, so this file cannot be changed.'];
    texts.push([`## ${file}`, ...note, codeBlock(text.replace(/\n$/, ''))].join('\n'));
    return text;
  };

  const named = new Set([...wanted, ...filesNamedIn(about, files)]);
  const importsOf = importFinder(files);
  const related = new Set(named);
  // What is added meanwhile has its turn too.
  for (const file of related) {
    const text = await show(file, room);
    if (text === undefined || related.size > MAX_FILES) continue;
    for (const imported of importsOf(file, text)) related.add(imported);
  }
  const others = files.filter((file) => !related.has(file) && !WRITTEN_BY_TOOLS.test(file));
  for (const file of mostTellingFirst(others, about).slice(0, MAX_FILES)) {
    await show(file, Math.min(room, SHORT_LENGTH));
  }
  return { section: [`# Files\n${INTRODUCTION}\n\n${list}`, ...texts].join('\n\n'), whole, named };
}

/** The smallest window counts: whichever agent answers must not get half of a file. */
function roomFor({ settings, providers }: StepContext): number {
  const windows = providers.map((provider) => inputTokensOf(providerContextWindowTokens(provider)));
  const tokens = Math.min(
    settings.maxContextTokens || ENGINE_DEFAULTS.maxContextTokens,
    ...windows,
  );
  return tokens * CHARACTERS_PER_TOKEN - INSTRUCTION_LENGTH;
}

function listOf(files: readonly string[]): string {
  const left = files.length - MAX_LISTED;
  const more = left > 0 ? [`… and ${left} more`] : [];
  return [...files.slice(0, MAX_LISTED), ...more].join('\n') || '(none yet)';
}

/**
 * A text may name a file by its end alone, or with the folders above the workspace. "README" and
 * "PriceList" need no ending: few other words are written so.
 */
function filesNamedIn(text: string, files: readonly string[]): string[] {
  const names = new Set(
    text
      .replaceAll('\\', '/')
      .split(/[^\p{L}\p{N}_.@+~/-]+/u)
      .map((word) => word.replace(/^(?:\.?\/)+|[./]+$/g, '')),
  );
  const byEnd = Map.groupBy(names, (name) => name.slice(name.lastIndexOf('/') + 1));
  return files.filter((file) => {
    const end = file.slice(file.lastIndexOf('/') + 1);
    const stem = end.replace(/\..*$/, '');
    if (/.\p{Lu}/u.test(stem) && names.has(stem)) return true;
    return byEnd
      .get(end)
      ?.some((name) => `/${file}`.endsWith(`/${name}`) || `/${name}`.endsWith(`/${file}`));
  });
}

/** Sources come first, above all those that share a word with the text. */
function mostTellingFirst(files: readonly string[], text: string): string[] {
  const words = new Set(wordsIn(text).filter((word) => isLongWord(word, 4)));
  const isAlike = (file: string) => wordsIn(file).some((word) => words.has(word));
  const rank = (file: string) => (BACKGROUND.test(file) ? 2 : 0) + (isAlike(file) ? 0 : 1);
  return files
    .map((file) => ({ file, rank: rank(file) }))
    .toSorted((one, other) => one.rank - other.rank)
    .map(({ file }) => file);
}
