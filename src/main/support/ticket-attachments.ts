import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';

import { MAX_TICKET_ATTACHMENTS, type TicketAttachment } from '#shared/records/support-ticket';

const MB = 1024 * 1024;

const MAX_FILE_BYTES = 25 * MB;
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
  if (others.length >= MAX_TICKET_ATTACHMENTS)
    throw new Error(`You can attach up to ${MAX_TICKET_ATTACHMENTS} files.`);
  if (!type) throw new Error(`${name} is not a supported file type.`);
  if (size > MAX_FILE_BYTES) throw new Error(`${name} is larger than 25 MB.`);
  const total = others.reduce((sum, other) => sum + other.size, size);
  if (total > MAX_TOTAL_BYTES) throw new Error('Attachments come to more than 50 MB in total.');
  return type;
}

const captureFolders = new Set<string>();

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
  return { path, name, size: content.length, mimeType };
}

/** A picture of the screen can show anything, so none is left behind. */
export async function removeCaptures(): Promise<void> {
  const folders = [...captureFolders];
  captureFolders.clear();
  await Promise.all(folders.map((folder) => rm(folder, { recursive: true, force: true })));
}
