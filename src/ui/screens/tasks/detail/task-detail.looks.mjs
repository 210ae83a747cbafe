/*
 * Describes the states in which the task page can be looked at, without a real backend. Each entry
 * of `looks` pairs a state with fake answers, keyed by IPC channel, and some add an `act` that
 * clicks or sends events once there is a page to work on. The records are built once at the top
 * and shared, so a task, its steps, its recovery plan and its trace tell the same story. `address`
 * is the route on which they are shown.
 */
import { REPLY, ago, steps, task } from './task-records.mjs';

const files = [
  ['reports/2027-q1.md', 40],
  ['reports/figures/revenue.png', 45],
  ['scripts/compare.ts', 300],
  ['figures/2027-q1.json', 700],
  ['run.log', 720],
].map(([file, age]) => ({ file, beforeHash: '', afterHash: 'a', timestamp: ago(age) }));

/**
 * `more` is spread last, so a state can replace a default answer as well as add one: `loading`
 * swaps `task:get` this way. With null for `shown`, the list is empty and `task:get` finds
 * nothing.
 */
const answersFor = (shown, its, more) => ({
  'task:list': () => (shown ? [shown] : []),
  'task:get': () => shown,
  'task:steps': () => its,
  'task:files': () => ({ workspaceDir: '/home/ada/.orvane/workspaces/TASK-4f58422a', files }),
  'workflow:pendingApprovals': () => [],
  ...more,
});

const running = task({ status: 'EXECUTING', completedAt: null });
const runningSteps = steps('SUCCEEDED', 'SUCCEEDED', 'RUNNING', 'PENDING', 'PENDING');
const failed = task({
  status: 'FAILED',
  retryCount: 1,
  errorMessage:
    'The step "Write the report" failed: the archive at https://archive.example.test did not answer within 30 s.',
});
/**
 * Has to agree with the failed task and its steps: two steps are done, as in `failedSteps`, and
 * the failed step bears the name found in the error message. The versions differ, 3 against 5, so
 * restarting the original and the latest are two distinct choices.
 */
const plan = {
  taskId: failed.id,
  canResume: true,
  hasOriginalSnapshot: true,
  completedStepCount: 2,
  failedStepName: 'Write the report',
  originalWorkflowVersion: '3',
  latestWorkflowVersion: '5',
  latestWorkflowAvailable: true,
  recommendedMode: 'resume',
};
/**
 * The third event is the cause of the failure: its 30004 ms fit the 30 s that the task's error
 * message speaks of.
 */
const trace = {
  id: 'RUN-1',
  status: 'failed',
  startedAt: ago(600),
  inputTokens: 18240,
  outputTokens: 2110,
  failureCategory: 'tool_failure',
  failureMessage: 'The tool "fetch_url" did not answer.',
  events: [
    { id: '1', category: 'model', name: 'Turn 1', status: 'ok', durationMs: 2140 },
    { id: '2', category: 'tool', name: 'read_file', status: 'ok', durationMs: 12 },
    { id: '3', category: 'tool', name: 'fetch_url', status: 'error', durationMs: 30004 },
  ],
};
const failedSteps = steps('SUCCEEDED', 'SUCCEEDED', 'FAILED', 'SKIPPED', 'SKIPPED');

export const address = '/tasks/TASK-4f58422a';

/**
 * `loading` lasts because its `task:get` returns a promise that never settles, while `gone` gets
 * null at once. The approval's end is worked out when the channel is asked, so 540,000 ms leave
 * nine minutes from then.
 */
export const looks = {
  completed: {
    answers: answersFor(
      task({ reply: REPLY }),
      steps('SUCCEEDED', 'SUCCEEDED', 'SUCCEEDED', 'SUCCEEDED', 'SKIPPED'),
    ),
  },
  step: {
    answers: answersFor(
      task(),
      steps('SUCCEEDED', 'SUCCEEDED', 'SUCCEEDED', 'SUCCEEDED', 'SKIPPED'),
    ),
    act: (page) => page.locator('qx-past-step button').first().click(),
  },
  running: {
    answers: answersFor(running, runningSteps),
    act: async (page, tell) => {
      // Spread into each event below: the scope ties them to the running task, and the time is
      // taken when the state is acted out.
      const about = { scopeId: running.id, at: new Date().toISOString() };
      await tell('event:agent-activity', { ...about, type: 'turn_start', turn: 1 });
      await tell('event:agent-activity', {
        ...about,
        type: 'step',
        id: 'a1',
        turn: 1,
        action: 'run_command',
        title: 'Run the checks',
        thought: 'The totals must match before the report goes out.',
      });
      await tell('event:agent-activity', {
        ...about,
        type: 'command_start',
        id: 'c1',
        command: 'npm run check',
      });
      // The id `c1` is that of the command started just above, which is how the output finds its
      // command.
      await tell('event:agent-activity', {
        ...about,
        type: 'command_output',
        id: 'c1',
        chunk: '✓ totals (31)\n✓ currencies (12)\n',
      });
    },
  },
  approval: {
    answers: answersFor(
      task({ status: 'PAUSED', completedAt: null }),
      steps('SUCCEEDED', 'SUCCEEDED', 'SUCCEEDED', 'RUNNING', 'PENDING'),
      {
        'workflow:pendingApprovals': () => [
          {
            taskId: running.id,
            workItemId: 'HW-1',
            message: 'The report is ready. Send it to all 14 people on the team?',
            expiresAt: Date.now() + 540_000,
          },
        ],
      },
    ),
  },
  failed: {
    answers: answersFor(failed, failedSteps, {
      'task:recoveryPlan': () => plan,
      'project:observabilityScopeRuns': () => [trace],
      'project:observabilityRun': () => trace,
    }),
    act: async (page) => {
      await page.getByText('Explore agent evidence').click();
      await page.getByText('Show error logs').click();
    },
  },
  loading: { answers: answersFor(null, [], { 'task:get': () => new Promise(() => {}) }) },
  gone: { answers: answersFor(null, []) },
  new: {
    answers: answersFor(
      task({ status: 'QUEUED', startedAt: null, completedAt: null, prompt: null }),
      [],
      { 'task:files': () => ({ workspaceDir: '/home/ada/.orvane/workspaces/T1', files: [] }) },
    ),
  },
};
