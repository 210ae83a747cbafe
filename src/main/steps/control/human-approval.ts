/*
 * Asks a person for a decision, holds the step until an answer comes, and turns that answer into
 * results and control flow. The answer is stored first; only then does `onReject` decide whether a
 * refusal lets the run go on, ends it like a cancellation, or fails it. The waiting time comes
 * from `approvalTimeoutMs` both for the request and for the time that the step says it needs.
 */
import { oneOf } from '#shared/one-of';
import { HUMAN_WORK_PRIORITIES } from '#shared/records/human-work';
import { WorkflowCancelledError, WorkflowRejectedError } from '#shared/workflow/errors';

import { requestWorkflowApproval } from '../../human-work/approval-gate';
import { truncateInline } from '../../step-kit/configuration-preview';
import { stepResultKey } from '../../step-kit/result-keys';
import { type StepHandler, WAIT_MARGIN_SECONDS } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { approvalTimeoutMs } from '../support/approval-timeout';

const MINUTE_MS = 60_000;

/** Waits until somebody approves, rejects, or the time is up. */
export const handler: StepHandler = {
  type: 'HUMAN_APPROVAL',
  async execute(step, context) {
    const { task, workflow, bag, log, signal, setTaskMessage, redact } = context;
    const inputs = new StepInputs(step.inputs, context);
    // Redacted once here, because the same text goes to the log, the task message, the request and
    // the errors below.
    const message = redact(inputs.text('message')) || `Approve workflow "${workflow.name}"?`;
    const timeoutMs = approvalTimeoutMs(step, context);
    const minutes = timeoutMs / MINUTE_MS;
    const onReject = inputs.choice('onReject', ['continue', 'skip-remaining', 'fail'], 'fail');
    const escalationMinutes = inputs.number('escalationMinutes') ?? 0;

    log.info(`Human approval required: ${message} (timeout: ${minutes}min, onReject: ${onReject})`);
    setTaskMessage?.(`Waiting for approval: ${message}`);
    // The `finally` takes the waiting message away even when the request itself fails.
    const { approved, reason, note } = await requestWorkflowApproval(
      task.id,
      message,
      signal,
      timeoutMs,
      {
        title: `${workflow.name}: ${step.name}`,
        assignee: inputs.text('assignee'),
        priority: oneOf(step.inputs.priority, HUMAN_WORK_PRIORITIES, 'normal'),
        escalationMs: escalationMinutes * MINUTE_MS,
      },
    ).finally(() => setTaskMessage?.(null));
    // Checked before anything is stored, so a cancelled run leaves no decision in the results.
    if (reason === 'cancelled' || context.isCancelled()) throw new WorkflowCancelledError();

    const key = stepResultKey(step, 'approved');
    // Stored before a refusal can throw. With the key `approved`, the reason goes to
    // `approvedReason` and a note, if there is one, to `approvedNote`.
    bag.results[key] = approved;
    bag.results[`${key}Reason`] = reason;
    if (note) bag.results[`${key}Note`] = note;
    log.info(
      note
        ? `Human approval: ${approved ? 'approved' : reason} — note: "${note}"`
        : `Human approval: ${approved ? 'approved ✔' : `${reason} ✗`}`,
    );

    if (approved) return;
    // A timeout is treated like a rejection here: it too can continue or skip the rest, and gets
    // its own error only under `fail`.
    if (onReject === 'continue') {
      log.warn(`HUMAN_APPROVAL ${reason} — continuing (onReject=continue).`);
      return;
    }
    if (onReject === 'skip-remaining') throw new WorkflowCancelledError();
    if (reason === 'timeout') {
      throw new Error(`Workflow approval timed out after ${minutes}min: ${message}`);
    }
    const words = note ? ` — reviewer note: "${note}"` : '';
    throw new WorkflowRejectedError(`Workflow rejected by human review: ${message}${words}`);
  },
  summary: (settings) => ({
    message: truncateInline(settings.shown('message'), 120) || 'Approve?',
    timeout: `${settings.shown('timeoutMinutes', '5')}min`,
    onReject: settings.shown('onReject', 'fail'),
  }),
  // A timeout of 5 minutes is 300,000 ms, which gives 300 seconds plus the margin.
  neededSeconds: (step, context) => approvalTimeoutMs(step, context) / 1000 + WAIT_MARGIN_SECONDS,
};
