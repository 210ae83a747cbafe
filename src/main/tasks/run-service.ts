/*
 * Reports no previews: the list is empty, every status is null, stopping does nothing, and `run`
 * ends in `missing`.
 */
import type { TaskRunState } from '#shared/records/task';

import { standIn } from '../standin';

export const runService = standIn('The app preview', (missing) => ({
  list: (): TaskRunState[] => [],
  status: (_taskId: string): TaskRunState | null => null,
  run: async (_taskId: string): Promise<TaskRunState> => missing(),
  async stop(_taskId: string): Promise<void> {},
  disposeAll(): void {},
}));
