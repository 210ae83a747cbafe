/*
 * Describes the steps that steer a run: they branch, repeat, pause, ask a person, catch errors,
 * join results, start another workflow and write to the log. The entries are plain data for the
 * editor and steer nothing themselves. Values pass between steps by name: a step keeps its result
 * under the key from resultKeyField, and a later field refers to it by a path such as
 * results.table. Some entries give only wording and an icon, while others list the fields of their
 * form as well.
 */
import { resultKeyField, yesNoField } from './shared-fields';
import type { StepDescription, StepFieldDescriptor } from './step-entry';

/**
 * LOOP_STEPS and FOREACH share this object, so both ask for their list in the same way, and a
 * change here reaches both. The value is the path of a list and not its items, which is why one
 * line of text is enough. The path stands without braces, unlike the text for each item in
 * FOREACH, where {{ loop.item }} marks a place inside other text. In the placeholder, table is the
 * result name that TABLE_TRANSFORM passes to resultKeyField.
 */
const listSource: StepFieldDescriptor = {
  key: 'source',
  label: 'List',
  kind: 'text',
  required: true,
  placeholder: 'results.table',
  help: 'A list that an earlier step has found, or one that came with the run.',
};

/**
 * Units differ between entries: HUMAN_APPROVAL counts in minutes, so a day is 24 × 60 = 1440,
 * while DELAY counts in seconds, so an hour is 60 × 60 = 3600. Those limits stand here only as
 * help text, which has to follow when a limit changes. In MERGE the third option, 'concat',
 * belongs to the third label, 'One list from several lists', so both lists must keep the same
 * order. For rethrow, yes means failing the run. DESKTOP_ACTION names its successor in
 * supersededBy, the property by which step-catalog.ts keeps a type out of ADDABLE_STEP_TYPES.
 */
export const flowSteps: readonly StepDescription[] = [
  {
    type: 'CONDITION',
    description: 'Goes one way when your rules are met, and another way when not.',
    icon: 'git',
  },
  {
    type: 'SWITCH',
    description: 'Chooses between several ways: the first case whose rules are met.',
    icon: 'shuffle',
  },
  {
    type: 'LOOP_STEPS',
    label: 'Loop',
    description: 'Runs the steps inside it once for every item of a list.',
    icon: 'refresh',
    inputs: [listSource, resultKeyField('loopResults')],
  },
  {
    type: 'FOREACH',
    description: 'Writes one text for each item of a list.',
    icon: 'list',
    inputs: [
      listSource,
      {
        key: 'template',
        label: 'Text for each item',
        kind: 'textarea',
        required: true,
        placeholder: '{{ loop.index }}. {{ loop.item }}',
        help: 'To take the items as they are, write {{ loop.item }}.',
      },
      resultKeyField('foreachResults'),
    ],
  },
  {
    type: 'HUMAN_APPROVAL',
    description: 'Pauses the run until somebody has said yes.',
    icon: 'user',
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
        label: 'Remind after (minutes)',
        kind: 'text',
        help: 'Leave blank to send no reminder.',
        section: 'More',
      },
    ],
  },
  {
    type: 'DELAY',
    description: 'Pauses the run for a while.',
    icon: 'clock',
    inputs: [
      {
        key: 'duration',
        label: 'Seconds',
        kind: 'text',
        required: true,
        placeholder: '5',
        help: 'An hour is 3600 seconds, the most that is possible.',
      },
      { key: 'message', label: 'Note in the log', kind: 'text', placeholder: 'Waiting' },
    ],
  },
  {
    type: 'ERROR_HANDLER',
    label: 'Try / On Error',
    description: 'Tries some steps, and runs others when one of them fails.',
    icon: 'warning',
    inputs: [
      {
        key: 'errorKey',
        label: 'Result key of the error',
        kind: 'identifier',
        placeholder: 'workflowError',
      },
      yesNoField('rethrow', 'After the steps for an error', [
        'false',
        'Fail the run all the same',
        'Go on',
      ]),
    ],
  },
  {
    type: 'MERGE',
    label: 'Merge Results',
    description: 'Puts the results of several steps together.',
    icon: 'layers',
    inputs: [
      {
        key: 'sources',
        label: 'Results',
        kind: 'textarea',
        required: true,
        placeholder: 'results.summary\nresults.table',
        help: 'At least two, one a line.',
      },
      {
        key: 'strategy',
        label: 'Make',
        kind: 'select',
        options: ['object', 'array', 'concat', 'merge', 'first'],
        optionLabels: [
          'One record with each result under its name',
          'A list of the results',
          'One list from several lists',
          'One record from several records',
          'The first result that exists',
        ],
      },
      yesNoField('requireAll', 'When a result is missing', [
        'true',
        'Fail the step',
        'Go on without it',
      ]),
      resultKeyField('merged'),
    ],
  },
  {
    type: 'SUB_WORKFLOW',
    label: 'Run a Workflow',
    description: 'Runs another workflow, and takes over what it found.',
    icon: 'workflow',
    inputs: [
      { key: 'workflowId', label: 'Workflow', kind: 'workflow', required: true },
      {
        key: 'inputMapping',
        label: 'What it gets (JSON)',
        kind: 'textarea',
        placeholder: '{\n  "customer": "{{ input.params.customer }}"\n}',
      },
      {
        key: 'outputMapping',
        label: 'What to take over (JSON)',
        kind: 'textarea',
        placeholder: '{\n  "invoice": "results.invoice"\n}',
        help: 'New names on the left, results of that workflow on the right.',
      },
      resultKeyField('subWorkflow'),
    ],
  },
  {
    type: 'LOG_OUTPUT',
    description: 'Writes results into the log, so that you can see what a step found.',
    icon: 'logs',
    inputs: [
      { key: 'label', label: 'Heading', kind: 'text', placeholder: 'Checkpoint' },
      {
        key: 'keys',
        label: 'Results',
        kind: 'text',
        placeholder: 'summary, table',
        help: 'Leave blank to write all.',
      },
      {
        key: 'level',
        label: 'Mark as',
        kind: 'select',
        options: ['info', 'warn', 'error'],
        optionLabels: ['Information', 'Warning', 'Error'],
      },
    ],
  },
  {
    type: 'DESKTOP_ACTION',
    label: 'Desktop Action',
    description: 'No longer runs. Use a connector tool or an HTTP request instead.',
    icon: 'monitor',
    supersededBy: 'MCP_TOOL',
  },
];
