/*
 * Builds the last progress entry of a request, for success as well as for failure. An ending is
 * the argument list of an emit call, so the caller can spread it into the stream once the work is
 * cleaned up. Failures are sorted into refusals, cancellations and real errors, and only the last
 * are logged.
 */
import { messageOf } from '#shared/errors';
import { WorkflowCancelledError } from '#shared/workflow/errors';

import { createLogger } from '../../core/logger';
import { AgentStepLimitError } from '../session/errors';
import type { Emit } from './progress-stream';
import { RequestRefusal } from './request';

const log = createLogger('vibe-agentic-service');

/** The last entry of a request's progress. */
export type Ending = Parameters<Emit>;

export const doneEnding = (summary: string): Ending => [
  'done',
  'Agentic coding session complete.',
  'success',
  summary,
  { summary, buildOk: null },
];

/** Tells the user why the work ended early. */
export function failedEnding(error: unknown, taskId: string, isCancelled: boolean): Ending {
  // A refusal is tested first, so it keeps its own message and phase even when the signal was
  // aborted as well.
  if (error instanceof RequestRefusal) return failed(error.message, error.phase, error.detail);
  // After an abort, any other error counts as the cancellation, whatever its type.
  if (error instanceof WorkflowCancelledError || isCancelled) {
    return failed('Agentic coding was cancelled.', 'Cancelled');
  }
  const message = messageOf(error);
  log.error('Standalone vibe agentic run failed', { taskId, error: message });
  return failed(error instanceof AgentStepLimitError ? describeStepLimit(error) : message);
}

const failed = (message: string, currentPhase = 'Failed', detail: string | null = null): Ending => [
  'failed',
  message,
  'error',
  detail,
  { currentPhase },
];

export function describeStepLimit({ persistedEdits }: AgentStepLimitError): string {
  // With three kept edits the user is told to follow up on what is missing; with none, the advice
  // is to reword the request or change the model.
  return persistedEdits > 0
    ? `The agent made ${persistedEdits} file change(s) but didn't finish before running out of turns. Those changes are kept — send a follow-up describing what's still missing, or narrow the request.`
    : "The agent worked through the request but didn't change any files. Try describing the change more specifically (which file, what behavior), or switch to a more capable model for this task.";
}

/** The agent got on to the last session, and was not ready then. */
export class VibeContinuationLimitError extends Error {
  override readonly name = 'VibeContinuationLimitError';
  readonly code = 'VIBE_CONTINUATION_LIMIT';

  constructor(
    readonly sessions: number,
    readonly durableFiles: number,
  ) {
    super(
      `The agent worked through ${sessions} sessions and changed ${durableFiles} file(s) without declaring the job finished. The files it wrote are kept — send a follow-up describing what is still missing, or narrow the request.`,
    );
  }
}
