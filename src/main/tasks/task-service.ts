import { taskRepo } from '../database/repos/task-repo';
import { standIn } from '../standin';
import { taskQueue } from '../workflow/task-queue';
import { taskFiles } from '../workspaces/files/task-files';
import { continueTask } from './continue-task';
import { openProjectCode } from './project-code';
import { removeTask } from './remove-task';
import { recoveryPlan, retryTask } from './retry-task';
import { createTask, rerunTask } from './submit-task';
import { updateTask } from './update-task';

/** Everything that screens, triggers and other services do with tasks. */
export const taskService = {
  get: taskRepo.get,
  list: taskRepo.list,
  listByApp: taskRepo.listByApp,
  appRunStats: taskRepo.appRunStats,

  create: createTask,
  update: updateTask,
  rerun: rerunTask,
  continue: continueTask,
  recoveryPlan,
  retry: retryTask,
  remove: removeTask,
  openProjectCode,

  cancel: (id: string) => taskQueue.cancel(id),
  forceStop: (id: string) => taskQueue.forceStop(id),
  pause: (id: string) => taskQueue.pause(id),
  resume: (id: string) => taskQueue.resume(id),

  ...taskFiles,

  ...standIn('Files of workspaces', (missing) => {
    const later = (..._request: unknown[]): never => missing();
    return {
      /** A task without work has no steps. */
      steps: (_id: string) => [],
      files: later,
      output: later,
      outputs: later,
      vibeHistory: later,
      vibeSave: later,
      vibeClear: later,
      vibeMemory: later,
      vibeMemoryUpdate: later,
      vibeMemoryDelete: later,
    };
  }),
};
