/*
 * Counts what a quit would interrupt. Each figure is read through `count` on its own, so a source
 * that throws gives 0 and leaves the others intact.
 */
import type { QuitActivity } from '#shared/quit-prompt';
import { ACTIVE_TASK_STATUSES } from '#shared/task-status';

import { getDb } from '../database/client';
import { tasks } from '../database/schema/tasks';
import { projectSpecService } from '../projects/project-spec-service';
import { runService } from '../tasks/run-service';
import { terminalService } from '../tasks/terminal-service';

const WORKING = ACTIVE_TASK_STATUSES.filter((status) => status !== 'PAUSED');

/** What is running now. A kind that cannot be counted counts as none: a quit must stay possible. */
export function currentQuitActivity(): QuitActivity {
  // Tasks whose project is running in `projectSpecService` are left out of the agent runs.
  return {
    agentRuns: count(
      () =>
        getDb()
          .list(tasks, { where: { status: WORKING } })
          .filter(({ projectId }) => !projectId || !projectSpecService.isRunning(projectId)).length,
    ),
    projectBuilds: count(() => projectSpecService.activeBuildCount()),
    previews: count(
      () =>
        runService.list().filter(({ status }) => status === 'starting' || status === 'running')
          .length,
    ),
    terminals: count(() => terminalService.count()),
  };
}

/**
 * Takes a function, not a number, so that a throw from `getDb()` or a service happens inside the
 * `try`.
 */
function count(read: () => number): number {
  try {
    return read();
  } catch {
    return 0;
  }
}
