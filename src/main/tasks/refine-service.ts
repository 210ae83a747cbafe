/*
 * Takes any refine request and ends in whatever `missing` does.
 */
import { standIn } from '../standin';

export const refineService = standIn('Refining a task', (missing) => ({
  refine: async (..._request: unknown[]) => missing(),
}));
