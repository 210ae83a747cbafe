import { taskRepo } from '../database/repos/task-repo';
import { standIn } from '../standin';
import { openProjectCode } from './project-code';

/** Holds folders open for workspace windows; tasks that do work are still to come. */
export const taskService = standIn('The task service', () => ({
  get: taskRepo.get,
  openProjectCode,
}));
