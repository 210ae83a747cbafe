import { mkdir, readFile } from 'node:fs/promises';
import { basename, dirname, parse, resolve } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import { runGit } from '#node/git/run-git';
import type { PreparedAttachment } from '#shared/workflow/step-context';

import { createLogger } from '../../core/logger';
import { resolveInWorkspace } from '../../security/path-guard';
import { NO_PDF_TEXT } from './extract-text';

/** The folder of a workspace that holds what came with the prompt. */
export const ATTACHMENT_DIR = 'attachments';

const KINDS_WITH_TEXT = ['pdf', 'document', 'spreadsheet'];

/** Systems take 255 characters, and a number or an ending may follow. */
const MOST_NAME_LENGTH = 150;
const MOST_TYPE_LENGTH = 20;

const logger = createLogger('attachments');

/** Where an attachment lies in the workspace. Paths are relative to it. */
export interface MaterializedAttachment {
  readonly name: string;
  /** Its place in the list that was saved. */
  readonly sourceIndex: number;
  readonly filePath: string;
  /** A text that tells what is in the file. */
  textPath?: string;
}

/**
 * Writes attachments into a workspace, each with its extracted text beside it. One that cannot be
 * written is left out.
 */
export async function materializeAttachments(
  workspaceDir: string,
  attachments: readonly PreparedAttachment[],
): Promise<MaterializedAttachment[]> {
  if (attachments.length === 0) return [];
  await mkdir(resolveInWorkspace(workspaceDir, ATTACHMENT_DIR), { recursive: true });
  const saved: MaterializedAttachment[] = [];
  const taken = new Set<string>();
  for (const [sourceIndex, attachment] of attachments.entries()) {
    const filePath = attachmentFilePath(attachment.name, taken);
    const content = contentOf(attachment);
    if (content === undefined) continue;
    try {
      await replaceFile(resolveInWorkspace(workspaceDir, filePath), content);
      const entry: MaterializedAttachment = { name: attachment.name, sourceIndex, filePath };
      if (hasReadableText(attachment)) {
        const textPath = textPathOf(filePath);
        await replaceFile(resolveInWorkspace(workspaceDir, textPath), attachment.extractedText);
        entry.textPath = textPath;
      }
      saved.push(entry);
    } catch (error) {
      logger.warn('Could not save an attachment in the workspace', { filePath, error });
    }
  }
  await keepOutOfCommits(workspaceDir, saved).catch((error: unknown) =>
    logger.info('The attachments are not named to git', { workspaceDir, error }),
  );
  return saved;
}

/** What somebody attached is for the agent, and not for the others who share the repository. */
async function keepOutOfCommits(
  folder: string,
  saved: readonly MaterializedAttachment[],
): Promise<void> {
  // The workspace may be a folder of a larger repository.
  const env = { GIT_CEILING_DIRECTORIES: '' };
  const asked = ['rev-parse', '--show-prefix', '--git-path', 'info/exclude'];
  const output = await runGit(folder, asked, { env }).catch(() => undefined);
  if (output === undefined) return;
  const [prefix = '', exclude = ''] = output.split('\n');
  const file = resolve(folder, exclude);
  const written = await readFile(file, 'utf8').catch(() => '');
  const place = `/${prefix.replace(/[\\*?[\]]/g, String.raw`\$&`)}`;
  const rules = saved.flatMap(({ filePath }) => [filePath, textPathOf(filePath)]);
  const known = new Set(written.split(/\r?\n/));
  const missing = rules.map((path) => place + path).filter((rule) => !known.has(rule));
  if (missing.length === 0) return;
  await mkdir(dirname(file), { recursive: true });
  const start = written && !written.endsWith('\n') ? `${written}\n` : written;
  await replaceFile(file, `${start}${missing.join('\n')}\n`);
}

/** Where the text that belongs to a saved attachment goes. */
export function textPathOf(filePath: string): string {
  return `${filePath}.txt`;
}

function contentOf({ dataBase64, textContent }: PreparedAttachment): Buffer | string | undefined {
  if (dataBase64) return Buffer.from(dataBase64, 'base64');
  return textContent || undefined;
}

function hasReadableText(
  attachment: PreparedAttachment,
): attachment is PreparedAttachment & { extractedText: string } {
  const { kind, extractedText } = attachment;
  return (
    KINDS_WITH_TEXT.includes(kind) && !!extractedText && !extractedText.startsWith(NO_PDF_TEXT)
  );
}

/**
 * Where an attachment will lie: a path that no other one takes, nor the text of one, on systems that
 * ignore letter case too. `taken` goes from one attachment of a task to the next.
 */
export function attachmentFilePath(name: string, taken = new Set<string>()): string {
  const base = basename(name);
  const cleaned = base.replace(/[^A-Za-z0-9._-]+/g, '_').replace(/^_+/, '');
  // Of a name in other letters only ".pdf" is left, which would hide the file and its type.
  const safeName = base.startsWith('.') ? cleaned : cleaned.replace(/^\./, 'attachment.');
  const { name: full, ext: type } = parse(/[^.]/.test(safeName) ? safeName : 'attachment');
  const [stem, ext] = [full.slice(0, MOST_NAME_LENGTH), type.slice(0, MOST_TYPE_LENGTH)];
  for (let number = 1; ; number++) {
    const path = `${ATTACHMENT_DIR}/${stem}${number === 1 ? '' : `-${number}`}${ext}`;
    const keys = [path, textPathOf(path)].map((each) => each.toLowerCase());
    if (keys.some((key) => taken.has(key))) continue;
    for (const key of keys) taken.add(key);
    return path;
  }
}
