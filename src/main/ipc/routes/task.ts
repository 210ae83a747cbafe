/*
 * Carries the life of a task from the window to the task service: creating, continuing, stopping,
 * retrying and reading it. Operations without an answer of their own go through a wrapper that
 * returns the id.
 */
import * as channels from '#shared/channels/task';

import { createLogger } from '../../core/logger';
import { taskService } from '../../task-commands/task-service';
import { warnIfUnsafeWorkspace } from '../unsafe-workspace';
import { routesFor } from '../handle';

const logger = createLogger('ipc:task');

export const taskRoutes = routesFor(channels, {
  // A request that names no source counts as the user's. The source goes on as its own argument,
  // not as part of the submission.
  create: ({ source = 'user', ...submission }) => {
    // Only writes to the log; the task is created either way.
    warnIfUnsafeWorkspace(submission.workspaceRoot, logger);
    return taskService.create(submission, source);
  },
  update: ({ id, patch }) => taskService.update(id, patch),
  continue: ({ id, source = 'user', ...next }) => taskService.continue(id, next, source),
  cancel: andAnswerId(taskService.cancel),
  forceStop: andAnswerId(taskService.forceStop),
  delete: andAnswerId(taskService.remove),
  retry: ({ id, mode }) => taskService.retry(id, mode),
  recoveryPlan: ({ id }) => taskService.recoveryPlan(id),
  workAtRisk: ({ id, mode }) => taskService.workAtRisk(id, mode),
  get: ({ id }) => taskService.get(id),
  list: ({ status, ...page }) => taskService.list(status, page),
  outcomes: ({ from, to }) => taskService.outcomes(from, to),
  steps: ({ id }) => taskService.steps(id),
  files: ({ id }) => taskService.files(id),
  output: ({ id, format }) => taskService.output(id, format),
  outputs: ({ id, format }) => taskService.outputs(id, format),
  pause: andAnswerId(taskService.pause),
  resume: andAnswerId(taskService.resume),
});

/** For operations that answer nothing: the window learns which record they were about. */
function andAnswerId(operation: (id: string) => unknown) {
  // The operation arrives as a bare function, detached from the task service, so it must not rely
  // on "this".
  return async ({ id }: { id: string }) => {
    // Awaited so that a failure reaches the caller in place of the id.
    await operation(id);
    return { id };
  };
}
