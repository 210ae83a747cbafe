import { readFile, stat } from 'node:fs/promises';
import { basename, join, parse, relative } from 'node:path';

import { withinTime } from '#node/within-time';
import { attachmentKindOf, fallbackMimeType } from '#shared/attachment-kind';
import { ATTACHMENT_LIMITS } from '#shared/records/attachment';
import { codeBlock } from '#shared/text/code-block';
import { sharesOfRoom } from '#shared/text/shares-of-room';
import { startOf } from '#shared/text/start-of';
import { wordsIn } from '#shared/text/words';

import { preparePromptAttachment } from '../tasks/attachments/extract-text';
import { entriesOf, isSecretFile, maskSecrets, safePath } from './project-context';

/** All files of a folder with so few are read. */
const SMALL_FOLDER = 20;
const MAX_CHARS = 50_000;
/** Behind the cut, so that a secret that begins before it is found as a whole. */
const LOOK_AHEAD = 10_000;

const MAX_DEPTH = 8;
/** Files and folders that are looked at: somebody may choose a whole disk. */
const MAX_ENTRIES = 5000;

/** What those files of a folder say that the questions name, or all of a small folder. */
export async function folderTexts(root: string, questions: readonly string[]): Promise<string> {
  const files = await filesIn(root);
  const asked = ` ${spoken(questions.join('\n'))} `;
  const isNamed = (file: string) => {
    const { base, name } = parse(file);
    const words = spoken(name);
    // One word alone, such as "index", says too little.
    return asked.includes(` ${spoken(base)} `) || (/ /.test(words) && asked.includes(` ${words} `));
  };
  const named = files.filter(isNamed);
  const chosen = files.length <= SMALL_FOLDER ? files : named.slice(0, SMALL_FOLDER);
  const read = await Promise.all(chosen.map((file) => textOf(root, file)));
  const texts = read.filter(({ text }) => text);
  if (texts.length === 0) return '';
  const rooms = sharesOfRoom(
    texts.map(({ text }) => text.length),
    MAX_CHARS,
  );
  return [
    '## Files of this folder',
    ...texts.flatMap(({ file, text }, index) => {
      const room = rooms[index] ?? 0;
      const shown = startOf(maskSecrets(text.slice(0, room + LOOK_AHEAD)), room);
      return [`### ${file}`, codeBlock(room < text.length ? `${shown}\n... (truncated)` : shown)];
    }),
  ].join('\n');
}

/** "Offer-North.pdf" as "offer north pdf" */
const spoken = (text: string): string => [...wordsIn(text)].join(' ');

async function filesIn(root: string): Promise<string[]> {
  const files: string[] = [];
  let seen = 0;
  const visit = async (folder: string, depth: number): Promise<void> => {
    for (const entry of await entriesOf(folder)) {
      if (++seen > MAX_ENTRIES) return;
      const path = join(folder, entry.name);
      if (entry.isDirectory()) {
        if (depth < MAX_DEPTH) await visit(path, depth + 1);
      } else if (!isSecretFile(relative(root, path))) files.push(relative(root, path));
    }
  };
  await visit(root, 1);
  return files;
}

/** A folder of scans takes many minutes. What is read later is there for the next question. */
const PATIENCE = { ms: 30_000, timeoutMessage: '' };
const NOT_READ_YET = '(This file takes long to read. Tell the user to ask again in a few minutes.)';
const KEPT_MS = 15 * 60_000;

/** By path and state of the file: questions about a folder follow each other closely. */
const kept = new Map<string, Promise<string>>();

/** Empty for a file that is no text, and for one that no model may read. */
async function textOf(
  root: string,
  file: string,
): Promise<{ readonly file: string; readonly text: string }> {
  const path = await safePath(root, file, ATTACHMENT_LIMITS.each);
  const found = path && (await stat(path).catch(() => undefined));
  if (!path || !found) return { file, text: '' };
  const key = [path, found.size, found.mtimeMs].join('\0');
  const reading = kept.get(key) ?? readText(path, found.size).catch(() => '');
  if (!kept.has(key)) setTimeout(() => kept.delete(key), KEPT_MS).unref();
  kept.set(key, reading);
  const text = await withinTime(PATIENCE, () => reading).catch(() => NOT_READ_YET);
  return { file, text };
}

async function readText(path: string, size: number): Promise<string> {
  const name = basename(path);
  const mimeType = fallbackMimeType(name);
  const kind = attachmentKindOf({ name, type: '' });
  const dataBase64 = await readFile(path, 'base64');
  const read = await preparePromptAttachment({ name, mimeType, size, kind, dataBase64 });
  const text = (read.extractedText || read.textContent || '').trim();
  return text.slice(0, MAX_CHARS + LOOK_AHEAD);
}
