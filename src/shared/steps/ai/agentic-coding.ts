/*
 * Describes the step type AGENTIC_CODING as plain data: one exported object holds its contract,
 * its checks, its defaults and the form in which a user fills it in. Nothing here runs the agent.
 * The same inputs appear in several places, once as the contract, once as the default and start
 * values, once as the shorter set shown to models and once as form fields, so a key or a default
 * that changes in one of them has to be followed through the others. The limits live in the
 * validate rules, and the help texts of the form repeat them for the user.
 */
import { sandboxFields, toolchainFields } from '#shared/steps/editor-fields';
import { number, rules, whole } from '#shared/steps/input-rules';
import { and, byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import type { JsonRecord } from '#shared/workflow/json-value';
import { executionEnvironmentIssues } from '#shared/workflow/step-inputs';

/**
 * One object serves both as defaultInputs and as the startInputs of the editor, so a step begins
 * with the same values on either way. Numbers are written as strings because the form edits them
 * as text. Each must stay inside the limits checked below: '20' lies within 1 to 60, and '100000'
 * within 1,000 to 2,000,000. The names of custom tools and the list of allowed commands have no
 * entry, since the form shows them only after another choice than the one set here.
 */
const draftInputs: JsonRecord = {
  goal: '{{ input.message }}',
  maxIterations: '20',
  approvalMode: 'auto',
  allowedTools: 'all',
  commandPolicy: 'safe',
  protectedPaths: '.env, .env.*, *.pem, *.key, secrets/**, .git/**',
  maxContextTokens: '100000',
  sandboxMode: 'auto',
  sandboxEngine: 'auto',
};

/**
 * The output keys agenticSummary and totalEdits stand both in the contract and in resultKeys, and
 * have to be renamed together. In each select, options and optionLabels are matched by position,
 * so that 'readOnly' under approvalMode reads "Only read, change nothing"; reordering one list
 * alone would put a wrong label on a permission. The values in showWhen must equal an option of
 * the field they name: customTools appears for allowedTools 'custom', commandAllowlist for
 * commandPolicy 'allowlist'. The inputs for models leave out the token limit and the sandbox,
 * which defaultInputs does set.
 */
export const facts: StepFacts = {
  contract: {
    type: 'AGENTIC_CODING',
    title: 'Agentic Coding',
    category: 'ai',
    description: 'Autonomous coding agent executing tasks and writing code.',
    inputs: {
      goal: '{{ input.message }}',
      maxIterations: '20',
      maxContextTokens: '100000',
      sandboxMode: 'auto',
      sandboxEngine: 'auto',
    },
    requiredInputs: ['goal'],
    outputs: [
      {
        key: 'agenticSummary',
        type: 'string',
        description: 'Summary of code changes and actions taken',
      },
      { key: 'totalEdits', type: 'number', description: 'Count of files modified' },
    ],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  capability: 'run agentic coding operations',
  draftName: 'Agentic Coding',
  spellings: ['AGENTICCODE', 'AGENTICCODING', 'CODEAGENT'],
  namesItsResult: true,
  resultKeys: and(byResultKey('agenticSummary'), 'totalEdits'),
  validate: rules(
    'Agentic coding',
    executionEnvironmentIssues,
    whole('maxContextTokens', 1000, 2_000_000),
    number('maxIterations', 1, 60),
  ),
  minimumSeconds: 1800,
  agent: 'required',
  defaultInputs: draftInputs,
  forModels: {
    does: 'single autonomous coding agent',
    inputs: {
      goal: '{{ input.message }}',
      maxIterations: '20',
      approvalMode: 'auto',
      allowedTools: 'all',
      commandPolicy: 'safe',
      protectedPaths: '.env, .env.*, *.pem, *.key, secrets/**, .git/**',
    },
  },
  editor: {
    group: 'autonomous',
    description: 'One agent plans, writes and checks the code until your goal is reached.',
    icon: 'robot',
    alsoFoundAs: 'code, program, develop, build an app, script',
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
    startInputs: draftInputs,
    completesInputs: true,
  },
};
