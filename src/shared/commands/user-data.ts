import { z } from 'zod';

import { IPC } from '#shared/channels';
import { answers, takes } from '#shared/commands/declare';

/** What the user can clear, in the order in which it is offered. */
export const CLEAR_CATEGORY_IDS = [
  'workflows',
  'apps',
  'templates',
  'connectors',
  'knowledge',
  'projects',
  'tasks',
  'assistant',
  'memories',
  'triggers',
  'agents',
  'secrets',
  'analytics',
] as const;
export type ClearCategoryId = (typeof CLEAR_CATEGORY_IDS)[number];

export interface ClearingReport {
  readonly cleared: readonly string[];
  /** By category. */
  readonly removedRows: Readonly<Record<string, number>>;
  readonly removedWorkspaces: number;
  readonly clearedVectorIndex: boolean;
  /** A sentence for everything that was not fully cleared. */
  readonly failures: readonly string[];
}

export const userDataCommands = {
  /** The number of records in each category. */
  [IPC.userData.summary]: answers<Readonly<Record<string, number>>>(),
  [IPC.userData.clear]: takes(() =>
    z.object({
      categories: z.array(z.enum(CLEAR_CATEGORY_IDS)).min(1).max(CLEAR_CATEGORY_IDS.length),
    }),
  ).answers<ClearingReport>(),
};
