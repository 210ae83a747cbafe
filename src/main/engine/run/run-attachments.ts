/*
 * Loads a task's attachments, writes them into the workspace and collects what the run's data says
 * of them: paths, a summary for the prompt, the first image and the names of lost files. Images
 * are described in between when the model cannot view them. Saved files point back to their
 * attachment by `sourceIndex`, so the order of `attachments` must stay the same from loading to
 * the end.
 */
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { providerSupportsVision } from '#shared/ai/vision';
import type { Task } from '#shared/records/task';
import type { ExecutionBag, PreparedAttachment } from '#shared/workflow/step-context';

import { createLogger } from '../../core/logger';
import { describeImageAttachments } from '../../tasks/attachments/describe-images';
import {
  type MaterializedAttachment,
  materializeAttachments,
} from '../../tasks/attachments/materialize-attachments';
import {
  type AttachmentContext,
  buildTriggerAttachments,
  prepareTaskAttachments,
} from '../../tasks/attachments/task-attachments';

import { assertNotCancelled, type LiveRun } from './live-run';

const log = createLogger('engine');

/** What came with the prompt, as the run's data has it. */
export interface RunAttachments {
  readonly attachments: ExecutionBag['attachments'];
  readonly summary: string;
  readonly files: readonly string[];
  /**
   * The path of the first record of kind `image`, or null when there is none.
   */
  readonly image: string | null;
  readonly records: ReturnType<typeof buildTriggerAttachments>;
  /** The names of files that could not be written. */
  readonly lost: readonly string[];
}

/** Puts the task's attachments into the workspace, readable for the model that is going to work. */
export async function bringAttachments(
  task: Task,
  workspaceDir: string,
  provider: ResolvedProvider | undefined,
  live: LiveRun,
): Promise<RunAttachments> {
  const { id: taskId } = task;
  const prepared = await prepareTaskAttachments(taskId);
  const { attachments } = prepared;
  // Loading may take a while, so a run cancelled meanwhile stops here, before a file is written
  // into its workspace.
  assertNotCancelled(live);
  const saved = await materializeAttachments(workspaceDir, attachments);
  const files = saved.map(({ filePath }) => filePath);
  if (saved.length > 0) {
    log.info(`Materialised ${saved.length} attachment(s) into the workspace`, { taskId, files });
    // Without a provider nobody knows what the model can view, so the images are described then
    // too.
    if (!provider || !providerSupportsVision(provider, provider.model)) {
      await describeImages(task, workspaceDir, prepared, saved, live.signal);
    }
  }
  const records = buildTriggerAttachments(attachments, saved);
  return {
    attachments,
    summary: withSavedPaths(prepared.summary, attachments, saved),
    files,
    image: records.find(({ kind }) => kind === 'image')?.path ?? null,
    records,
    lost: attachments
      .filter(({ dataBase64, textContent }) => dataBase64 || textContent)
      .filter((file) => !saved.some(({ sourceIndex }) => attachments[sourceIndex] === file))
      .map(({ name }) => name),
  };
}

async function describeImages(
  { id: taskId, providerId, prompt, description }: Task,
  workspaceDir: string,
  { attachments }: AttachmentContext,
  saved: readonly MaterializedAttachment[],
  signal: AbortSignal,
): Promise<void> {
  // An empty prompt falls through to the description, as `||` skips empty texts.
  const instruction = prompt || description || '';
  const options = { taskId, providerId, instruction, signal };
  const result = await describeImageAttachments(workspaceDir, attachments, saved, options);
  const { described, reason, model } = result;
  if (described > 0) {
    log.info(`Described ${described} image attachment(s) for a model that cannot view them`, {
      taskId,
      model,
    });
  } else if (reason) {
    // A failure reported as a reason ends in this warning, and the run goes on without
    // descriptions. With nothing described and no reason, nothing is logged.
    log.warn('Image attachments could not be described for this run', { taskId, reason });
  }
}

function withSavedPaths(
  summary: string,
  attachments: readonly PreparedAttachment[],
  saved: readonly MaterializedAttachment[],
): string {
  // Compared by position, so two files of the same name stay apart. Attachments without any
  // content count here too, whereas `lost` in the result leaves them out.
  const lost = attachments.filter((_, index) =>
    saved.every(({ sourceIndex }) => sourceIndex !== index),
  );
  // A document with extracted text gives a line such as `- a.pdf: /work/a.pdf; extracted text:
  // /work/a.txt`.
  const paths = saved.map(
    ({ name, filePath, textPath }) =>
      `- ${name}: ${filePath}${textPath ? `; extracted text: ${textPath}` : ''}`,
  );
  const failed = lost.map(({ name }) => `- ${name}: could not be saved in the workspace`);
  const lines = [...paths, ...failed];
  return lines.length === 0
    ? summary
    : [summary, '', 'Workspace attachment paths:', ...lines].join('\n');
}
