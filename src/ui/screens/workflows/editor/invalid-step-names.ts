import type { WorkflowIssue } from '#shared/workflow/workflow-schema';

/** What stands before the name of a step in a message. */
const STEP_WORDS = [
  'Step',
  'step',
  'Condition',
  'Router',
  'HTTP',
  'Email',
  'Document export',
  'Data mapping',
  'ForEach',
  'Repository',
  'Git push',
  'Git pull',
  'Create Branch',
  'Create Pull Request',
  'GitHub Pages',
  'Human approval',
];
const NAMED_STEP = new RegExp(`(?:${STEP_WORDS.join('|')})[^"]*"([^"]+)"`);

/** The step that a message of the check speaks of. */
export const namedStep = (message: string): string | undefined => NAMED_STEP.exec(message)?.[1];

/** Each once, in the order of the messages. */
export const invalidStepNames = (errors: readonly WorkflowIssue[]): readonly string[] => [
  ...new Set(errors.flatMap(({ message }) => namedStep(message) ?? [])),
];
