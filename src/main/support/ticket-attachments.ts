import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, extname, join } from 'node:path';

import type { PickedAttachments } from '#shared/channels/support';
import { messageOf } from '#shared/errors';
import {
  MAX_TICKET_ATTACHMENTS,
  MAX_TICKET_ATTACHMENT_BYTES,
  type TicketAttachment,
} from '#shared/records/support-ticket';

import { desktop } from '../../desktop/desktop';
import { dialogParent } from '../core/dialog-parent';
import type { AttachmentContent } from './support-relay-client';

const MB = 1024 * 1024;
const MAX_TOTAL_BYTES = 50 * MB;

/** What support can open. The ending decides, whatever a window claims. */
const TYPES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.pdf': 'application/pdf',
  '.zip': 'application/zip',
  '.txt': 'text/plain',
  '.log': 'text/plain',
  '.csv': 'text/csv',
  '.json': 'application/json',
};

type SizedFile = Pick<TicketAttachment, 'name' | 'size'>;

/** The type of a file that may go with a ticket beside the others. Otherwise it throws the reason. */
export function acceptedType({ name, size }: SizedFile, others: readonly SizedFile[]): string {
  const type = TYPES[extname(name).toLowerCase()];
  if (others.length >= MAX_TICKET_ATTACHMENTS) {
    throw new Error(`You can attach up to ${MAX_TICKET_ATTACHMENTS} files.`);
  }
  if (!type) throw new Error(`${name} is not a supported file type.`);
  if (size > MAX_TICKET_ATTACHMENT_BYTES) throw new Error(`${name} is larger than 25 MB.`);
  const total = others.reduce((sum, other) => sum + other.size, size);
  if (total > MAX_TOTAL_BYTES) throw new Error('Attachments come to more than 50 MB in total.');
  return type;
}

/**
 * The names of the files that may be sent, by path. A window can ask for others, which the user never
 * chose.
 */
const givenOut = new Map<string, string>();
const captureFolders = new Set<string>();

/** Lets the user choose files for a ticket. Those that cannot go with it are left out, with a reason. */
export async function pickAttachments(
  existing: readonly SizedFile[] = [],
): Promise<PickedAttachments> {
  const paths = await desktop().dialogs.open(
    {
      title: 'Attach files to your ticket',
      choose: 'files',
      several: true,
      filters: [
        {
          name: 'Supported attachments',
          extensions: Object.keys(TYPES).map((extension) => extension.slice(1)),
        },
      ],
    },
    dialogParent(),
  );
  const files: TicketAttachment[] = [];
  const rejected: string[] = [];
  for (const path of paths) {
    try {
      const name = basename(path);
      files.push({ path, name, ...(await measure(path, name, [...existing, ...files])) });
      givenOut.set(path, name);
    } catch (error) {
      rejected.push(messageOf(error));
    }
  }
  return { files, rejected };
}

/** Reads all files of a ticket. One that cannot go with it fails the whole. */
export async function readAttachments(paths: readonly string[]): Promise<AttachmentContent[]> {
  const contents: AttachmentContent[] = [];
  for (const path of paths) {
    const name = givenOut.get(path);
    if (!name) throw new Error(`Add ${basename(path)} to the ticket again.`);
    const { mimeType } = await measure(path, name, contents);
    const content = await readFile(path).catch(unreadable(name));
    const dataBase64 = content.toString('base64');
    contents.push({ name, mimeType, size: content.length, dataBase64 });
  }
  return contents;
}

async function measure(path: string, name: string, others: readonly SizedFile[]) {
  const { size } = await stat(path).catch(unreadable(name));
  return { size, mimeType: acceptedType({ name, size }, others) };
}

const unreadable = (name: string) => (cause: unknown) => {
  throw new Error(`${name} could not be read.`, { cause });
};

/** Keeps what was pasted, dropped or captured as a file for a ticket, until Orvane quits. */
export async function storeCapture(capture: {
  readonly name: string;
  readonly dataBase64: string;
  readonly existing?: readonly SizedFile[] | undefined;
}): Promise<TicketAttachment> {
  const name = (capture.name.split(/[/\\]/).at(-1) ?? '').replace(/[^\w.-]/g, '-');
  const content = Buffer.from(capture.dataBase64, 'base64');
  const mimeType = acceptedType({ name, size: content.length }, capture.existing ?? []);
  // A folder of its own, which nobody else on this machine can read or make first.
  const folder = await mkdtemp(join(tmpdir(), 'orvane-support-captures-'));
  captureFolders.add(folder);
  const path = join(folder, `${Date.now()}-${name}`);
  await writeFile(path, content, { mode: 0o600, flag: 'wx' });
  givenOut.set(path, name);
  return { path, name, size: content.length, mimeType };
}

/** A picture of the screen can show anything, so none is left behind. */
export async function removeCaptures(): Promise<void> {
  const folders = [...captureFolders];
  captureFolders.clear();
  await Promise.all(folders.map((folder) => rm(folder, { recursive: true, force: true })));
}
