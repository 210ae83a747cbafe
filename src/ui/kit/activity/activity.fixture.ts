/*
 * Builds the sample run that the activity section displays: its steps, the events of the agent
 * working in it, and the requests that agent makes. The three share the task id T1 and one time
 * line, on which step 4 starts 170 seconds ago and the agent's first turn 168 seconds ago. They
 * are functions, not constants, so that these distances hold from the moment of the call, however
 * long ago the module was loaded.
 */
import type { AgentActivityEvent } from '#shared/agent/activity';
import type { AgentRequest } from '#shared/agent/requests';
import type { TaskStepRecord } from '#shared/records/task';

/**
 * An ISO 8601 text in UTC. A negative argument lies ahead: `at(-45)` is 45 seconds from now.
 */
const at = (secondsAgo: number): string => new Date(Date.now() - secondsAgo * 1000).toISOString();

/**
 * A pending step of the first attempt, changed by `facts`. These are spread last, so they win over
 * the defaults, even over the `id` made from `order`.
 */
const step = (order: number, facts: Partial<TaskStepRecord>): TaskStepRecord => ({
  id: `S${order}`,
  taskId: 'T1',
  stepName: `Step ${order}`,
  stepType: 'DELAY',
  status: 'PENDING',
  order,
  attempt: 1,
  startedAt: null,
  completedAt: null,
  logs: null,
  stepInputs: null,
  stepOutputs: null,
  stateSnapshot: null,
  ...facts,
});

/** A run in the middle of its work. */
export const someSteps = (): readonly TaskStepRecord[] => [
  step(1, {
    stepName: 'Clone the repository',
    status: 'SUCCEEDED',
    startedAt: at(190),
    completedAt: at(178),
    logs: '[INFO] Cloned acme/reports at main\n[INFO] 214 files',
    stepInputs: '{"repository":"https://git.example.test/acme/reports.git","branch":"main"}',
    stepOutputs: '{"files":214,"commit":"4f58422"}',
  }),
  step(2, { stepName: 'Read the last report', status: 'SKIPPED', completedAt: at(178) }),
  step(3, {
    stepName: 'Ask the archive',
    status: 'FAILED',
    startedAt: at(178),
    completedAt: at(171),
    logs: 'Configuration: GET https://archive.example.test\n[ERROR] The archive did not answer.',
  }),
  step(4, {
    stepName: 'Write the quarterly report',
    status: 'RUNNING',
    startedAt: at(170),
    logs: '[INFO] [agent:edit] Wrote report.md',
  }),
  step(5, { stepName: 'Check the figures' }),
  step(6, { stepName: 'Send it to the team' }),
];

/** What an agent did in that run. */
export const someActivity = (): readonly AgentActivityEvent[] => {
  // Spread into each event below. Events stand oldest first, from 168 down to 4 seconds ago, and a
  // `step_result` names its step by `id`: a1 succeeds, a2 fails. Step a3 gets no result and
  // command c1 no end, so the sample stops with work still going on.
  const happened = (secondsAgo: number) => ({ scopeId: 'T1', at: at(secondsAgo) });
  return [
    { ...happened(168), type: 'turn_start', turn: 1 },
    {
      ...happened(160),
      type: 'step',
      id: 'a1',
      turn: 1,
      action: 'read_file',
      title: 'Read figures/2027-q1.csv',
      thought: 'The report needs the figures of this quarter.',
    },
    { ...happened(159), type: 'step_result', id: 'a1', ok: true, summary: 'Read 214 lines.' },
    {
      ...happened(120),
      type: 'step',
      id: 'a2',
      turn: 2,
      action: 'write_file',
      title: 'Write archive/report.md',
    },
    {
      ...happened(119),
      type: 'step_result',
      id: 'a2',
      ok: false,
      summary: 'The folder "archive" is protected. Write into "reports" instead.',
    },
    {
      ...happened(70),
      type: 'step',
      id: 'a3',
      turn: 3,
      action: 'run_command',
      title: 'Run the checks',
      thought: 'The totals must match before the report goes out.',
    },
    { ...happened(69), type: 'command_start', id: 'c1', command: 'npm run check -- --all' },
    {
      ...happened(4),
      type: 'command_output',
      id: 'c1',
      chunk: '> check\n\n\u001B[32m✓\u001B[0m totals (31)\n\u001B[32m✓\u001B[0m currencies (12)\n',
    },
  ];
};

/**
 * `as const` keeps 'workflow' a literal type; as a plain `string` it would not fit a narrower
 * `surface` in `AgentRequest`.
 */
const asked = { scopeId: 'T1', surface: 'workflow', context: 'Quarterly report' } as const;

/**
 * Covers three ways for a request to expire: R1 has 580 of its 600 seconds left, R2 has 45 of 65,
 * and R3, with null, has no end. R1 and R3 ask for approval, one of a command and one of a path,
 * while R2 offers options and free text.
 */
export const someRequests = (): readonly AgentRequest[] => [
  {
    ...asked,
    id: 'R1',
    kind: 'approval',
    createdAt: at(20),
    expiresAt: at(-580),
    action: 'run_command',
    description: 'Install the packages that the checks need.',
    command: 'npm install --save-dev @acme/ledger',
    similarLabel: '`npm install` commands',
    alwaysLabel: '`npm install`',
  },
  {
    ...asked,
    id: 'R2',
    kind: 'question',
    createdAt: at(20),
    expiresAt: at(-45),
    question: 'Which currency should the report use?',
    detail: 'The figures are in three currencies. One has to be chosen for the totals.',
    options: [
      { id: 'eur', label: 'Euro', description: 'As in the last report' },
      { id: 'usd', label: 'US dollar' },
    ],
    multiSelect: false,
    allowFreeText: true,
  },
  {
    ...asked,
    id: 'R3',
    kind: 'approval',
    createdAt: at(20),
    expiresAt: null,
    action: 'delete_file',
    description: 'Remove the draft.',
    path: 'reports/draft.md',
  },
];
