import { standIn } from '../standin';

export interface ClearingReport {
  readonly cleared: string[];
  /** Rows removed, by category. */
  readonly removedRows: Record<string, number>;
  readonly removedWorkspaces: number;
  readonly clearedVectorIndex: boolean;
  /** A sentence for everything that was not fully cleared. */
  readonly failures: string[];
}

export const dataClearingService = standIn('Clearing data', (missing) => ({
  /** The number of rows in each category. */
  summary: (): Record<string, number> => missing(),
  clear: async (_categories: readonly string[]): Promise<ClearingReport> => missing(),
}));
