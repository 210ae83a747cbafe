/*
 * Counts the work that a quit would stop, by asking the task store, the locks and the services
 * that run things. Each number is read on its own and afresh at each call, so one failing source
 * does not spoil the others. Tasks of a project whose specs are being built are left out of the
 * agent runs.
 */
import type { QuitActivity } from '#shared/quit-prompt';
import { ACTIVE_TASK_STATUSES } from '#shared/task-status';

import { taskRepo } from '../database/repos/task-repo';
import { projectSpecService } from '../projects/project-spec-service';
import { lockOwner, workspaceLockService } from '../tasks/workspace-lock-service';
import { runService } from '../workspaces/run/run-service';
import { terminalService } from '../workspaces/terminal/terminal-service';

const WORKING = ACTIVE_TASK_STATUSES.filter((status) => status !== 'PAUSED');

/**
 * Owners made with an empty id serve as prefixes: a lock owner that starts with one of them is a
 * chat or a refinement, whatever its id.
 */
const CHATS = [lockOwner.vibe(''), lockOwner.refine('')];

/** What is running now. A kind that cannot be counted counts as none: a quit must stay possible. */
export function currentQuitActivity(): QuitActivity {
  return {
    agentRuns: count(
      () =>
        taskRepo
          .listByStatuses(WORKING)
          .filter(({ projectId }) => !projectId || !projectSpecService.isRunning(projectId)).length,
    ),
    agentChats: count(
      () =>
        workspaceLockService
          .owners()
          .filter((owner) => CHATS.some((chat) => owner.startsWith(chat))).length,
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

function count(read: () => number): number {
  try {
    return read();
  } catch {
    return 0;
  }
}
