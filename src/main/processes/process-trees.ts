import { standIn } from '../standin';

export const { trackedProcessTrees, stopAllProcessTrees, killAllProcessTreesNow } = standIn(
  'The process-tree registry',
  () => ({
    trackedProcessTrees: (): { pid: number; label: string }[] => [],
    /** Asks all trees to end, and kills what is left after the grace. Answers how many there were. */
    stopAllProcessTrees: async (_options?: { graceMs?: number }): Promise<number> => 0,
    /** Kills all trees at once. Answers how many there were. */
    killAllProcessTreesNow: (): number => 0,
  }),
);
