/*
 * Maps step types for control flow, approval, messages and build work to the checks on their
 * inputs. Most entries combine common rule builders; the two build steps pass straight to the
 * check of the execution environment with their own label. Approval adds a check across two
 * inputs, since an escalation only makes sense before the timeout.
 */
import type { WorkflowStep } from '#shared/workflow/definition';
import { executionEnvironmentIssues, isTemplate, stringInput } from '#shared/workflow/step-inputs';
import { fault, number, option, required, rules } from '#shared/workflow/step-validators/rules';

/** Steps that steer a run, build its work and tell people about it. */

const MAX_APPROVAL_MINUTES = 1440;

/** The number that an input holds; nothing for an empty one and for a template. */
function numberInput(step: WorkflowStep, key: string): number | undefined {
  // Text that is no number gives NaN, not undefined, so callers have to expect it.
  const text = stringInput(step, key);
  return !text || isTemplate(text) ? undefined : Number(text);
}

function escalationFault(step: WorkflowStep): string | undefined {
  // No escalation, or one given as a template, leaves nothing to compare.
  const escalation = numberInput(step, 'escalationMinutes');
  if (escalation === undefined) return undefined;
  // The negated range also catches NaN, for which both comparisons are false; testing for "too
  // small or too large" would let it through.
  if (!(escalation > 0 && escalation <= MAX_APPROVAL_MINUTES)) {
    return `has invalid escalationMinutes "${stringInput(step, 'escalationMinutes')}". Provide a number between 1 and ${MAX_APPROVAL_MINUTES}.`;
  }
  // Without a known timeout the limit is infinite, so no escalation is too late. With a timeout of
  // 30, an escalation at 30 is refused and one at 29 passes.
  const timeout = numberInput(step, 'timeoutMinutes') ?? Infinity;
  return escalation >= timeout ? 'must escalate before its timeout.' : undefined;
}

/**
 * A loop needs both a source and a body: a missing `loopBody` and an empty one fail alike. The
 * desktop action fails whatever its inputs are, so a workflow that still holds one is told to
 * replace it.
 */
export const runStepValidators = {
  BUILD_VERIFICATION: (step: WorkflowStep) =>
    executionEnvironmentIssues(step, 'Build verification', true),
  BUG_FIXING: (step: WorkflowStep) => executionEnvironmentIssues(step, 'Fix bugs', true),
  ERROR_HANDLER: rules('Try / On Error', option('rethrow', 'true', 'false')),
  FOREACH: rules(
    'ForEach',
    required(
      'source',
      'requires a source — the result key or path of the array/object to iterate (e.g. "myList" or "results.items").',
    ),
  ),
  LOOP_STEPS: rules(
    'Loop',
    required(
      'source',
      'requires a source — the result key or path of the array to iterate (e.g. "myList" or "results.items").',
    ),
    fault((step) =>
      step.loopBody?.length
        ? undefined
        : 'has no steps to run per item — add at least one step inside the loop.',
    ),
  ),
  DELAY: rules('Delay', number('duration', 0.001, 3600)),
  HUMAN_APPROVAL: rules(
    'Human approval',
    number('timeoutMinutes', 1, MAX_APPROVAL_MINUTES),
    fault(escalationFault),
    option('onReject', 'fail', 'continue', 'skip-remaining'),
    option('priority', 'low', 'normal', 'high', 'urgent'),
  ),
  NOTIFICATION: rules('Notification', option('level', 'info', 'success', 'warning', 'error')),
  EMAIL_SEND: rules('Email', option('bodyFormat', 'text', 'markdown', 'html')),
  LOG_OUTPUT: rules('Log Output', option('level', 'info', 'warn', 'error')),
  DESKTOP_ACTION: rules(
    'Legacy Desktop Action',
    fault(
      () =>
        'is no longer supported. Delete it and use a Connector, HTTP, MCP, Email Send, or another supported step.',
    ),
  ),
};
