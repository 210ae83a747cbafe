import { getDb } from '../database/client';
import { tasks } from '../database/schema/tasks';
import { standIn } from '../standin';
import { openProjectCode } from './project-code';

/** Holds folders open for workspace windows; tasks that do work are still to come. */
export const taskService = standIn('The task service', () => ({
  get: (id: string) => getDb().one(tasks, { id }),
  openProjectCode,
}));
