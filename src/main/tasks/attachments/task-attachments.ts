/*
 * Turns the stored files of a task into what a prompt and a run take in. `prepareTaskAttachments`
 * comes first and gives the prepared list and its summary. After that list has been saved in a
 * workspace, the other two functions join it with the saved entries through `sourceIndex`, so both
 * need the same list in the same order.
 */
import { formatBytes } from '#shared/text/byte-size';
import type { PreparedAttachment } from '#shared/workflow/step-context';

import { taskAttachmentRepo } from '../../database/repos/task-attachment-repo';
import { renderAttachmentSummary } from './attachment-summary';
import { preparePromptAttachment } from './extract-text';
import type { MaterializedAttachment } from './materialize-attachments';

/** The files of a task as a prompt takes them. */
export interface AttachmentContext {
  readonly attachments: readonly PreparedAttachment[];
  readonly summary: string;
  readonly files: readonly string[];
  /** The name of the first image. */
  readonly image: string | null;
}

export async function prepareTaskAttachments(taskId: string): Promise<AttachmentContext> {
  const stored = taskAttachmentRepo.listByTask(taskId);
  // The files are read side by side, but `Promise.all` keeps their stored order, which decides the
  // first image.
  const attachments = await Promise.all(stored.map(preparePromptAttachment));
  return {
    attachments,
    summary: renderAttachmentSummary(attachments),
    files: attachments.map(({ name }) => name),
    image: attachments.find(({ kind }) => kind === 'image')?.name ?? null,
  };
}

/** One line for each saved file, which tells a model where to find it. */
export function describeMaterializedAttachments(
  attachments: readonly PreparedAttachment[],
  materialized: readonly MaterializedAttachment[],
): string {
  return materialized
    .map(({ name, sourceIndex, filePath, textPath }) => {
      const attachment = attachments[sourceIndex];
      // An index that points at no attachment still gives a line, with "file" in place of kind and
      // size.
      const about = attachment ? `${attachment.kind}, ${formatBytes(attachment.size)}` : 'file';
      return `${name} (${about}) -> ${filePath}${textPath ? `; text: ${textPath}` : ''}`;
    })
    .join('\n');
}

/** What a run finds of each saved file in its input, under `_attachments`. */
export interface TriggerAttachment {
  readonly name: string;
  readonly kind: string;
  readonly mimeType: string;
  readonly size: number;
  readonly path: string;
  readonly textPath: string | null;
  readonly extractedText: string | null;
  readonly width: number | null;
  readonly height: number | null;
}

export function buildTriggerAttachments(
  attachments: readonly PreparedAttachment[],
  materialized: readonly MaterializedAttachment[],
): TriggerAttachment[] {
  return materialized.flatMap(({ sourceIndex, filePath, textPath = null }) => {
    const attachment = attachments[sourceIndex];
    // Here, unlike in the description, an entry without its attachment is dropped.
    if (!attachment) return [];
    const { name, kind, mimeType, size, width = null, height = null } = attachment;
    // An empty text counts as none, so the result is null and never an empty string.
    const extractedText = attachment.extractedText || attachment.textContent || null;
    return { name, kind, mimeType, size, path: filePath, textPath, extractedText, width, height };
  });
}
