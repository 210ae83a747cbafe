/*
 * Supplies the history page with fixed bridge answers for two looks: one with a retried task and
 * its kept variables, and one whose task has no steps.
 */
import { ago, step, steps, task } from '../detail/task-records.mjs';

const shown = task({ status: 'COMPLETED', retryCount: 1 });
const snapshot = JSON.stringify({
  state: { region: 'north', revenue: 388000, rows: 214, token: '[redacted]' },
  truncatedPaths: ['results.archive'],
});
/**
 * Shared by the three steps of the second attempt. The snapshot makes each of them a checkpoint.
 */
const kept = {
  attempt: 2,
  startedAt: ago(400),
  completedAt: ago(380),
  stateSnapshot: snapshot,
  stepInputs: '{"path":"figures/2027-q1.csv"}',
  stepOutputs: '{"revenue":388000,"rows":214}',
  logs: '[INFO] Done',
};
const answers = {
  'task:list': () => [shown],
  'task:get': () => shown,
  'task:steps': () => [
    ...steps('SUCCEEDED', 'SUCCEEDED', 'FAILED', 'SKIPPED', 'SKIPPED'),
    step(1, 'Read the figures', 'SUCCEEDED', kept),
    step(2, 'Compare with the last quarter', 'SUCCEEDED', kept),
    step(3, 'Write the report', 'SUCCEEDED', kept),
  ],
  'task:files': () => ({ workspaceDir: '', files: [] }),
  'workflow:pendingApprovals': () => [],
};

export const address = `/tasks/${shown.id}/history`;

/**
 * The later key wins over the spread, so the empty look differs only in its steps.
 */
export const looks = {
  content: { answers },
  empty: { answers: { ...answers, 'task:steps': () => [] } },
};
