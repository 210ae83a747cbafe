/*
 * Brings the files of a task and of one request into the workspace and returns their paths,
 * records and a summary for the agent. bringRequestFiles merges both sets by name, saves them, and
 * only then deals with the images, because a description is stored next to the saved file. Whether
 * images need a description depends on the provider that is going to work. Each stage is told
 * through emit.
 */
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { providerSupportsVision } from '#shared/ai/vision';
import type { Attachment } from '#shared/records/attachment';
import { counted } from '#shared/text/counted';
import type { ExecutionBag, PreparedAttachment } from '#shared/workflow/step-context';

import { describeImageAttachments } from '../../tasks/attachments/describe-images';
import { preparePromptAttachment } from '../../tasks/attachments/extract-text';
import {
  type MaterializedAttachment,
  materializeAttachments,
} from '../../tasks/attachments/materialize-attachments';
import {
  buildTriggerAttachments,
  describeMaterializedAttachments,
  prepareTaskAttachments,
} from '../../tasks/attachments/task-attachments';
import type { Emit } from './progress-stream';

/**
 * Goes by the ending of the name alone, in upper or lower case: photo.JPG counts, drawing.svg does
 * not.
 */
const IMAGE_FILE = /\.(?:png|jpe?g|gif|webp)$/i;

/** The files of a task and of one request, as the agent finds them. */
export type RequestFiles = Pick<ExecutionBag, 'attachments' | 'attachmentSummary'> &
  Pick<ExecutionBag['input'], 'files' | 'image'> & {
    readonly records: ReturnType<typeof buildTriggerAttachments>;
  };

interface FileRequest {
  readonly taskId: string;
  readonly workspaceDir: string;
  readonly instruction: string;
  readonly sent: readonly Attachment[];
  /** The agent that is going to work. */
  readonly provider: ResolvedProvider;
  readonly emit: Emit;
  /**
   * Handed on to the description of images, so that it can be stopped with the session.
   */
  readonly signal: AbortSignal;
}

/** Puts the files into the workspace, readable for the model that is going to work with them. */
export async function bringRequestFiles(request: FileRequest): Promise<RequestFiles> {
  const { taskId, workspaceDir, sent, emit } = request;
  const stored = await prepareTaskAttachments(taskId);
  // A file sent with the request wins over a stored one of the same name. If one of the sent files
  // cannot be prepared, the whole call fails before anything is saved.
  const attachments = mergeByName(
    stored.attachments,
    await Promise.all(sent.map(preparePromptAttachment)),
  );
  const saved = await materializeAttachments(workspaceDir, attachments);
  if (saved.length > 0) {
    emit(
      'running',
      `Attached ${saved.length} file(s) to the workspace.`,
      'tool',
      describeMaterializedAttachments(attachments, saved),
      { currentPhase: 'Preparing attachments', progress: 12 },
    );
  }
  // Needs at least one image whose data is at hand.
  if (attachments.some(({ kind, dataBase64 }) => kind === 'image' && dataBase64)) {
    await makeImagesReadable(request, attachments, saved);
  }
  // The stored summary knows only the task's own files. The paths added below cover the sent ones
  // as well.
  const summary = [stored.summary];
  if (saved.length > 0) {
    const places = describeMaterializedAttachments(attachments, saved);
    summary.push('', 'Workspace attachment paths:', places);
  }
  // In files each saved path is followed by its text version, if it has one; a missing one is
  // flattened away. The image is the first saved path with an image ending, or null.
  return {
    attachments,
    attachmentSummary: summary.join('\n'),
    files: saved.flatMap(({ filePath, textPath }) => [filePath, textPath ?? []].flat()),
    image: saved.find(({ filePath }) => IMAGE_FILE.test(filePath))?.filePath ?? null,
    records: buildTriggerAttachments(attachments, saved),
  };
}

/** A newer file takes the place of an earlier one of its name. */
export function mergeByName<Named extends { readonly name: string }>(
  earlier: readonly Named[],
  newer: readonly Named[],
): Named[] {
  // A copy, since splice takes files out of it and the caller's list must stay as it is.
  const left = [...newer];
  const merged = earlier.map((file) => {
    // Each newer file is used once. With a, b1, b2 earlier and c, b3 newer, b3 replaces b1, then
    // b2 finds no further b and stays.
    const index = left.findIndex(({ name }) => name === file.name);
    return (index === -1 ? undefined : left.splice(index, 1)[0]) ?? file;
  });
  // What is left matched no earlier name and follows in its own order: a, b3, b2, c.
  return [...merged, ...left];
}

async function makeImagesReadable(
  { taskId, workspaceDir, instruction, provider, emit, signal }: FileRequest,
  attachments: readonly PreparedAttachment[],
  saved: readonly MaterializedAttachment[],
): Promise<void> {
  const currentPhase = 'Preparing attachments';
  const ready = { currentPhase, progress: 14 };
  // A model that can see gets the images themselves, so no other agent is asked to describe them.
  if (providerSupportsVision(provider, provider.model)) {
    emit(
      'running',
      'Image input is enabled for this provider.',
      'status',
      'Images are saved under attachments/ and sent to the first model request as native vision input.',
      ready,
    );
    return;
  }
  emit('running', 'Describing image attachments for the coding model.', 'status', null, {
    currentPhase,
    progress: 13,
  });
  const options = { taskId, providerId: provider.id, instruction, signal };
  const result = await describeImageAttachments(workspaceDir, attachments, saved, options);
  const { described, model, reason } = result;
  // One described image is enough to get here. The reason for any that failed is not told in this
  // case.
  if (described > 0) {
    const images = counted(described, 'image');
    emit(
      'running',
      `Described ${images} with ${model ?? 'a vision agent'}.`,
      'tool',
      'The coding model cannot view images, so each one was read by a vision agent and its description saved next to the file as .txt for the agent to read.',
      ready,
    );
    return;
  }
  // No error is thrown: the session goes on with the saved files, and the user learns why the
  // images were not read.
  emit(
    'running',
    'Selected model cannot inspect images directly.',
    'warning',
    `${reason ?? 'The image could not be described.'} The file is still saved under attachments/ for the agent to reference. Configure a vision-capable agent, or pick one for this session, when the change depends on visual detail.`,
    ready,
  );
}
