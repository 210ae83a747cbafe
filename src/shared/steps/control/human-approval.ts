/*
 * Declares the step that pauses a run until somebody answers, and checks its time limits. The
 * simple inputs are checked by ready-made rules, while escalationFault compares two inputs with
 * each other. It reads both through numberInput, which gives no number for a blank or a template,
 * so a value that is settled during the run is not refused beforehand.
 */
import { fault, number, option, rules } from '#shared/steps/input-rules';
import { keyed } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import type { WorkflowStep } from '#shared/workflow/definition';
import { isTemplate, stringInput } from '#shared/workflow/step-inputs';

/**
 * One day in minutes, the upper limit for both the timeout and the escalation. The contract's
 * '1440' and the help text of the timeout field spell the number out and must follow a change
 * here.
 */
const MAX_APPROVAL_MINUTES = 1440;

/** The number that an input holds; nothing for an empty one and for a template. */
function numberInput(step: WorkflowStep, key: string): number | undefined {
  const text = stringInput(step, key);
  // Text that is no number becomes NaN, not undefined, so the caller can tell a wrong input from a
  // blank one.
  return !text || isTemplate(text) ? undefined : Number(text);
}

/**
 * Returns the end of a sentence that begins with a verb, or undefined when nothing is wrong.
 */
function escalationFault(step: WorkflowStep): string | undefined {
  const escalation = numberInput(step, 'escalationMinutes');
  if (escalation === undefined) return undefined;
  // The range is tested in the positive and then negated so that NaN fails too: "abc" gives NaN,
  // both comparisons are false, and the fault is reported. Asking for escalation <= 0 or above the
  // maximum would let it pass.
  if (!(escalation > 0 && escalation <= MAX_APPROVAL_MINUTES)) {
    return `has invalid escalationMinutes "${stringInput(step, 'escalationMinutes')}". Provide a number between 1 and ${MAX_APPROVAL_MINUTES}.`;
  }
  // A blank or templated timeout counts as Infinity, which no escalation of up to 1440 can reach,
  // so the comparison below then finds no fault.
  const timeout = numberInput(step, 'timeoutMinutes') ?? Infinity;
  // Equal times are a fault as well: 60 against a timeout of 60 is refused, 59 is accepted. A
  // timeout that is no number compares as false here and is left to the number rule on
  // timeoutMinutes.
  return escalation >= timeout ? 'must escalate before its timeout.' : undefined;
}

/**
 * The result key comes from the step's outputs, not its inputs, and outputKey counts when
 * resultKey is null or undefined, not when it is an empty text. The choices for onReject and
 * priority stand both in the rules and in the editor's options; a value added to one list alone
 * would be either refused or impossible to pick.
 */
export const facts: StepFacts = {
  contract: {
    type: 'HUMAN_APPROVAL',
    title: 'Human Approval',
    category: 'control',
    description: 'Pauses workflow and prompts user for manual approval.',
    inputs: { message: 'Approve this action?', timeoutMinutes: '1440', onReject: 'fail' },
    requiredInputs: ['message'],
    outputs: [
      { key: 'approved', type: 'boolean', description: 'True if approved by user' },
      { key: 'approvedReason', type: 'string', description: 'User note or reject reason' },
    ],
  },
  destructive: false,
  taskStatus: 'PAUSED',
  draftName: 'Human Approval',
  spellings: [
    'APPROVAL',
    'HUMANAPPROVAL',
    'APPROVE',
    'REVIEWGATE',
    'GATE',
    'HUMANREVIEW',
    'MANUALAPPROVAL',
  ],
  namesItsResult: true,
  resultKeys: keyed(
    ({ outputs }) => outputs.resultKey ?? outputs.outputKey,
    'approved',
    'Reason',
    'Note',
  ),
  validate: rules(
    'Human approval',
    number('timeoutMinutes', 1, MAX_APPROVAL_MINUTES),
    fault(escalationFault),
    option('onReject', 'fail', 'continue', 'skip-remaining'),
    option('priority', 'low', 'normal', 'high', 'urgent'),
  ),
  defaultInputs: {
    message: 'Please approve this workflow step.',
    timeoutMinutes: `${MAX_APPROVAL_MINUTES}`,
    onReject: 'fail',
  },
  forModels: {
    does: 'pause for approval',
    inputs: {
      message: 'Continue with the next step?',
      timeoutMinutes: `${MAX_APPROVAL_MINUTES}`,
      onReject: 'fail|continue',
    },
  },
  editor: {
    group: 'flow',
    description: 'Pauses the run until somebody has said yes.',
    icon: 'user',
    alsoFoundAs: 'approve, approval, confirm, permission, sign off, ask somebody, review, manager',
    inputs: [
      {
        key: 'message',
        label: 'Question',
        kind: 'textarea',
        required: true,
        placeholder: 'May this e-mail be sent?',
      },
      {
        key: 'onReject',
        label: 'When the answer is no',
        kind: 'select',
        options: ['fail', 'continue', 'skip-remaining'],
        optionLabels: ['Fail the run', 'Go on all the same', 'Leave out the remaining steps'],
      },
      {
        key: 'timeoutMinutes',
        label: 'Wait at most (minutes)',
        kind: 'text',
        placeholder: '5',
        help: 'Leave blank for 5 minutes, or longer while remote approvals are on. A day is 1440 minutes, the most that is possible.',
      },
      {
        key: 'priority',
        label: 'Priority',
        kind: 'select',
        options: ['normal', 'low', 'high', 'urgent'],
        optionLabels: ['Normal', 'Low', 'High', 'Urgent'],
        section: 'More',
      },
      { key: 'assignee', label: 'Who should answer', kind: 'text', section: 'More' },
      {
        key: 'escalationMinutes',
        label: 'Move up in the inbox after (minutes)',
        kind: 'text',
        help: 'Leave blank to keep its place.',
        section: 'More',
      },
    ],
  },
};
