import type { ClearingReport } from '#shared/channels/user-data';

import { standIn } from '../standin';

export const dataClearingService = standIn('Clearing data', (missing) => ({
  /** The number of rows in each category. */
  summary: (): Record<string, number> => missing(),
  clear: async (_categories: readonly string[]): Promise<ClearingReport> => missing(),
}));
