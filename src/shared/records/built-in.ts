import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';

const BUILT_IN_ID = /^(?:tpl-)?seed-|^wf-(?:add-task|delete-task|update-task-status)$/;

/** Whether a record came with Orvane. */
export const isBuiltInId = (id: string): boolean =>
  id === DEFAULT_WORKFLOW_ID || BUILT_IN_ID.test(id);

/** Whether a record came with Orvane, and nobody has changed it since. */
export const isUntouched = (record: {
  readonly id: string;
  readonly createdAt: string;
  readonly updatedAt: string;
}): boolean => isBuiltInId(record.id) && record.createdAt === record.updatedAt;
