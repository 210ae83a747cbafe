/*
 * Describes the steps that produce and check code, as data for the step catalogue: a single agent
 * that works towards a goal, a chain of stages from request to finished tasks, and checks of the
 * outcome. In the agent's step, section gathers fields under a heading, and two fields depend on a
 * choice: customTools on 'custom' and commandAllowlist on 'allowlist'. Approval, tools and
 * commands are separate settings, so 'readOnly' occurs in two of them with its own meaning. The
 * sandbox and toolchain fields come from shared functions, which keeps them alike in the steps
 * that have them.
 */
import { sandboxFields, toolchainFields, yesNoField } from './shared-fields';
import type { StepDescription, StepFieldDescriptor } from './step-entry';

/** Steps in which agents write code, all at once or stage by stage. */

export const autonomousSteps: readonly StepDescription[] = [
  {
    type: 'AGENTIC_CODING',
    description: 'One agent plans, writes and checks the code until your goal is reached.',
    icon: 'robot',
    reads: 'input.message',
    inputs: [
      {
        key: 'goal',
        label: 'Goal',
        kind: 'textarea',
        required: true,
        placeholder: 'Add a search field to the product list.',
      },
      {
        key: 'maxIterations',
        label: 'Most turns of the agent',
        kind: 'text',
        placeholder: '20',
        help: 'From 1 to 60. More turns do more, and cost more.',
      },
      {
        key: 'approvalMode',
        label: 'Before the agent changes something',
        kind: 'select',
        options: ['auto', 'review', 'readOnly'],
        optionLabels: ['Go ahead', 'Ask me first', 'Only read, change nothing'],
        help: 'A step can only narrow what the settings of the agent allow.',
        section: 'What the agent may do',
      },
      {
        key: 'allowedTools',
        label: 'Tools',
        kind: 'select',
        options: ['all', 'custom', 'readOnly'],
        optionLabels: ['All', 'Only those I name', 'Only tools that read'],
        section: 'What the agent may do',
      },
      {
        key: 'customTools',
        label: 'Names of the tools',
        kind: 'text',
        showWhen: { key: 'allowedTools', equals: ['custom'] },
        section: 'What the agent may do',
      },
      {
        key: 'commandPolicy',
        label: 'Commands',
        kind: 'select',
        options: ['safe', 'any', 'allowlist', 'none'],
        optionLabels: ['Safe ones', 'All', 'Only those I list', 'None'],
        section: 'What the agent may do',
      },
      {
        key: 'commandAllowlist',
        label: 'Allowed commands',
        kind: 'textarea',
        placeholder: 'npm test\nnpm run build',
        showWhen: { key: 'commandPolicy', equals: ['allowlist'] },
        section: 'What the agent may do',
      },
      {
        key: 'protectedPaths',
        label: 'Files that the agent never touches',
        kind: 'text',
        placeholder: '.env, secrets/**',
        section: 'What the agent may do',
      },
      {
        key: 'maxContextTokens',
        label: 'Most tokens of context',
        kind: 'text',
        placeholder: '100000',
        section: 'Advanced execution',
      },
      ...sandboxFields(),
      ...toolchainFields(),
    ],
  },
];

/**
 * Listed in the order in which the stages build on each other. The reads texts show the chain: the
 * plan takes results.analysis, and the tasks are made from results.implementationPlan. They are
 * plain strings, and one may name several paths with commas between them, as the first does. The
 * time for a task is in milliseconds, so one minute is 60000.
 */
export const pipelineSteps: readonly StepDescription[] = [
  {
    type: 'AI_PROMPT_ANALYSIS',
    description: 'Works out what a request asks for, before anything is built.',
    icon: 'compass',
    reads: 'input.message, task.prompt',
  },
  {
    type: 'IMPLEMENTATION_PLAN',
    description: 'Writes a plan of what has to be done, in which order.',
    icon: 'list-ordered',
    reads: 'results.analysis',
  },
  {
    type: 'TASK_GENERATION',
    description: 'Splits the plan into single tasks.',
    icon: 'tasks',
    reads: 'results.implementationPlan',
  },
  {
    type: 'TASK_QUEUE_LOAD',
    description: 'Puts the tasks in line, so that they can be worked on.',
    icon: 'layers',
  },
  {
    type: 'TASK_EXECUTION',
    description: 'Has an agent do the tasks, one after the other.',
    icon: 'play',
    inputs: [
      {
        key: 'subTaskTimeoutMs',
        label: 'Time for each task (milliseconds)',
        kind: 'text',
        placeholder: '300000',
        help: '300000 is five minutes.',
      },
    ],
  },
];

/**
 * The fields that building and bug fixing have in common; a change here reaches both steps. The
 * help of maxRepairAttempts is passed in because the number is explained differently: for
 * building, 0 means that failures are just reported, which the text for bug fixing does not offer.
 */
const repairFields = (help: string): readonly StepFieldDescriptor[] => [
  { key: 'maxRepairAttempts', label: 'Most repairs', kind: 'text', placeholder: '5', help },
  {
    key: 'buildCommand',
    label: 'Build command',
    kind: 'text',
    placeholder: 'npm run build',
    help: 'Leave blank to let Orvane find out how the project is built.',
  },
  { key: 'testCommand', label: 'Test command', kind: 'text', placeholder: 'npm test' },
  {
    key: 'env',
    label: 'Environment variables',
    kind: 'textarea',
    placeholder: 'NODE_ENV=test',
    help: 'One a line.',
    section: 'Advanced execution',
  },
  ...sandboxFields(),
  ...toolchainFields(),
];

/**
 * The first two steps differ in their task but ask for the same settings. The scan asks a single
 * question, where yes goes with "Fail the step" and no with "Report it and go on", following the
 * order of the texts.
 */
export const codeQualitySteps: readonly StepDescription[] = [
  {
    type: 'BUILD_VERIFICATION',
    description: 'Builds and tests the project, and repairs what fails.',
    icon: 'check-circle',
    inputs: repairFields('How often an agent may try to repair the project. 0 only reports.'),
  },
  {
    type: 'BUG_FIXING',
    description: 'Has an agent look for the cause of a failing build or test, and mend it.',
    icon: 'bug',
    inputs: repairFields('How often the agent may try.'),
  },
  {
    type: 'SECURITY_SCAN',
    description: 'Looks for passwords and keys that were left in the files.',
    icon: 'shield',
    inputs: [
      yesNoField('failOnFindings', 'When something is found', [
        'false',
        'Fail the step',
        'Report it and go on',
      ]),
    ],
  },
];
