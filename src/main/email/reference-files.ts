/*
 * Prepares the reference files of a trigger when it is saved, and reads one from the disk when it
 * is to go along with a task. Saving looks only at names and paths, so a file that is missing,
 * empty or too large is not noticed until it is read.
 */
import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';

import { attachmentKindOf } from '#shared/attachment-kind';
import { messageOf } from '#shared/errors';
import { type Attachment, ATTACHMENT_LIMITS } from '#shared/records/attachment';
import type { EmailReferenceFile } from '#shared/records/email-trigger';
import { mimeTypeOf } from '#shared/templates/text-tools/mime-types';
import { referenceVariable } from '#shared/triggers/reference-variable';

import { normalizeEmailReferenceFiles } from '../database/repos/email-trigger-repo';

/** The files as they are stored: complete, and each under a name of its own. */
export function normalizeReferenceFiles(
  files: readonly EmailReferenceFile[] = [],
  attachmentPath: string | null = null,
): EmailReferenceFile[] {
  const named = new Map<string, EmailReferenceFile>();
  for (const file of files) {
    const variableName = referenceVariable(file.variableName);
    const path = file.path.trim();
    // Incomplete entries are dropped without an error. If two names become the same variable, the
    // first file keeps it.
    if (variableName && path && !named.has(variableName)) {
      named.set(variableName, { variableName, path });
    }
  }
  return normalizeEmailReferenceFiles(JSON.stringify([...named.values()]), attachmentPath);
}

/** A run may read nothing outside its workspace, so the file goes along with its task. */
export async function referenceAttachment(path: string): Promise<Attachment> {
  const name = basename(path);
  try {
    const { size } = await stat(path);
    // Refused before it fills the memory.
    if (size > ATTACHMENT_LIMITS.each) throw new Error('It is larger than 10 MB');
    const content = await readFile(path);
    // Thrown inside the `try`, like the size limit, so that the message below adds the path to it.
    if (content.length === 0) throw new Error('It is empty');
    // Only the file's name decides the type; the content is not examined.
    const mimeType = mimeTypeOf(name) ?? 'application/octet-stream';
    // The size is that of the bytes read, not the one from `stat`, since the file may have changed
    // in between.
    return {
      name,
      mimeType,
      size: content.length,
      kind: attachmentKindOf({ name, type: mimeType }),
      dataBase64: content.toString('base64'),
    };
  } catch (error) {
    throw new Error(
      `The reference file ${path} cannot be used: ${messageOf(error)}. New messages wait until it can, or until the trigger has another.`,
      { cause: error },
    );
  }
}
