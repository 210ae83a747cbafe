// Made-up tasks for the pictures of the screens that show them.

export const ago = (seconds) => new Date(Date.now() - seconds * 1000).toISOString();

/**
 * Builds a complete record of a finished task. The facts are spread last, so each one given
 * replaces its default. Times count back from the call: started 890 s ago and completed 20 s ago
 * makes a run of 870 s. A task that still runs needs completedAt: null along with its status, as
 * the status alone changes no time.
 */
export const task = (facts) => ({
  id: 'TASK-4f58422a',
  name: 'Write the quarterly report',
  description: null,
  workflowId: 'quarterly-report',
  status: 'COMPLETED',
  retryCount: 0,
  repositoryUrl: null,
  prompt:
    'Read the figures of this quarter, compare them with the last one, and write a report for the team. Keep it to one page.',
  input: null,
  providerId: null,
  model: null,
  createdAt: ago(900),
  updatedAt: ago(20),
  startedAt: ago(890),
  completedAt: ago(20),
  errorMessage: null,
  executionState: null,
  workspaceRoot: null,
  reply: null,
  source: 'user',
  workflowSnapshot: null,
  projectId: null,
  projectOrder: null,
  ...facts,
});

/**
 * The id is made from the attempt in the facts and the order: order 2 with attempt 3 gives
 * STEP-3-2, without facts STEP-1-2. Step 1 starts 790 s ago and ends 740 s ago, step 5 starts 390
 * s ago and ends 380 s ago. The gap shrinks by 10 s per step and is gone at order 6.
 */
export const step = (order, stepName, status, facts) => ({
  id: `STEP-${facts?.attempt ?? 1}-${order}`,
  taskId: 'TASK-4f58422a',
  stepName,
  stepType: 'DELAY',
  status,
  order,
  attempt: 1,
  startedAt: status === 'PENDING' || status === 'SKIPPED' ? null : ago(890 - order * 100),
  completedAt: status === 'PENDING' || status === 'RUNNING' ? null : ago(830 - order * 90),
  logs: null,
  stepInputs: null,
  stepOutputs: null,
  stateSnapshot: null,
  ...facts,
});

/**
 * Takes five statuses in the order of the steps. One left out stays undefined, and its step gets
 * both times, as a completed one does.
 */
export const steps = (...statuses) => [
  step(1, 'Read the figures', statuses[0], {
    stepType: 'READ_DOCUMENT',
    logs: '[INFO] 214 lines read\n[INFO] [agent:tool] Read file -- figures/2027-q1.csv',
    stepInputs: '{"path":"figures/2027-q1.csv","delimiter":";"}',
    stepOutputs: '{"rows":214,"columns":["region","product","revenue"]}',
  }),
  step(2, 'Compare with the last quarter', statuses[1], {
    logs: '[INFO] [agent:thought] Revenue rose in three of four regions -- 12 %',
  }),
  step(3, 'Write the report', statuses[2], {
    stepType: 'AGENTIC_CODE',
    logs: '[INFO] [agent:edit] Wrote reports/2027-q1.md\n[ERROR] The archive at https://archive.example.test did not answer within 30 s.',
  }),
  step(4, 'Ask for approval', statuses[3], { stepType: 'HUMAN_APPROVAL' }),
  step(5, 'Send it to the team', statuses[4], { stepType: 'EMAIL' }),
];

/**
 * The backticks of the code block are escaped because the text is itself a template literal. The
 * changes are rounded from the figures beside them: 268,000 to 331,000 is 23.5 %, shown as +24 %.
 */
export const REPLY = `# Revenue grew by 12 %

The first quarter was better than the last one in **three of four regions**. The north lost ground because two large orders moved to April.

| Region | Q4 2026 | Q1 2027 | Change |
| --- | --- | --- | --- |
| North | 412,000 | 388,000 | −6 % |
| South | 268,000 | 331,000 | +24 % |
| East | 190,000 | 224,000 | +18 % |

## What to do next

1. Confirm the two orders in the north.
2. Keep the offer in the south for another month.

\`\`\`sql
select region, sum(revenue) from sales where quarter = '2027-Q1' group by region;
\`\`\`
`;
