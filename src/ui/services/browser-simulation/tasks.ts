/*
 * Expands three samples into full task records, timed by the `ago` that is passed in. Whether a
 * sample has an error message decides how its task ended.
 */
import type { Task } from '#shared/records/task';

/**
 * A sample has either a summary or an error message. The third has the message, so it becomes
 * 'task-3' with status FAILED, one retry, an empty output and no reply. Ids follow the position,
 * so a new sample belongs at the end if the others are to keep theirs.
 */
const SAMPLES = [
  {
    hours: 2,
    name: 'Sort the invoices of May',
    requirement: 'Put each invoice into the folder of its customer',
    summary: '42 invoices sorted into 9 folders.',
  },
  {
    hours: 5,
    name: 'Summarise the team meeting',
    requirement: 'One page, with who does what until when',
    summary: 'Notes written to meeting.md.',
  },
  {
    hours: 24,
    name: 'Publish the price list',
    requirement: 'Make a page of prices.csv and publish it',
    errorMessage: 'The folder prices was not found. Choose the folder again and retry.',
  },
];

export const simulatedTasks = (
  ago: (hours: number) => string,
): readonly (Task & { readonly output: object })[] =>
  SAMPLES.map(({ hours, name, requirement, summary, errorMessage = null }, index) => ({
    id: `task-${index + 1}`,
    name,
    description: null,
    workflowId: 'workflow-1',
    status: errorMessage ? 'FAILED' : 'COMPLETED',
    retryCount: errorMessage ? 1 : 0,
    repositoryUrl: null,
    prompt: requirement,
    input: { requirement },
    output: summary ? { summary } : {},
    providerId: null,
    model: null,
    createdAt: ago(hours),
    updatedAt: ago(hours),
    startedAt: ago(hours),
    completedAt: ago(hours),
    errorMessage,
    executionState: null,
    workspaceRoot: '/home/sam/office',
    reply: summary ?? null,
    source: 'user',
    workflowSnapshot: null,
    projectId: null,
    projectOrder: null,
  }));
