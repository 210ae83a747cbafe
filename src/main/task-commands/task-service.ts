/*
 * Gathers the task commands, repository reads and queue controls into one object, so that callers
 * need a single import. It holds no state and adds hardly any logic: calls go straight to the
 * functions behind it.
 */
import { fileChangeRepo } from '../database/repos/file-change-repo';
import { taskRepo } from '../database/repos/task-repo';
import { taskQueue } from '../engine/task-queue';
import { taskFiles } from '../workspaces/files/task-files';
import { continueTask } from './continue-task';
import { stepViews } from './outputs/step-views';
import { taskOutputs } from './outputs/task-outputs';
import { openProjectCode } from './project-code';
import { removeTask } from './remove-task';
import { recoveryPlan, retryTask } from './retry-task';
import { createTask, rerunTask } from './submit-task';
import { taskChat } from '../tasks/task-chat';
import { effectiveWorkspaceDir } from '../tasks/task-workspace';
import { updateTask } from './update-task';
import { workAtRisk } from './work-at-risk';

/** Everything that screens, triggers and other services do with tasks. */
export const taskService = {
  get: taskRepo.get,
  list: taskRepo.list,
  outcomes: taskRepo.outcomes,
  listByApp: taskRepo.listByApp,
  appRunStats: taskRepo.appRunStats,

  create: createTask,
  update: updateTask,
  rerun: rerunTask,
  continue: continueTask,
  recoveryPlan,
  workAtRisk,
  retry: retryTask,
  remove: removeTask,
  openProjectCode,

  // Looks the method up on the queue at each call, so it keeps its receiver and a replaced method
  // takes effect.
  cancel: (id: string) => taskQueue.cancel(id),
  forceStop: (id: string) => taskQueue.forceStop(id),
  pause: (id: string) => taskQueue.pause(id),
  resume: (id: string) => taskQueue.resume(id),

  ...taskFiles,

  ...taskOutputs,
  ...taskChat,
  steps: stepViews,
  // Stands after the spreads, so it would win over a spread member of the same name.
  files: (id: string) => ({
    workspaceDir: effectiveWorkspaceDir(id),
    files: fileChangeRepo.listByTask(id),
  }),
};
