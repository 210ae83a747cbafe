import { MINUTE, answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';

export const events = eventGroup({});

/** Clearing the open profile's data by category. */
export const commands = commandGroup('userData', {
  summary: {},
  clear: { timeLimit: 10 * MINUTE },
});

/** What the user can clear, in the order in which it is offered. */
export const CLEAR_CATEGORY_IDS = [
  'workflows',
  'apps',
  'templates',
  'dashboards',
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

export const contracts = () => ({
  /** The number of records in each category. */
  summary: answers<Readonly<Record<string, number>>>(),
  clear: takes(() =>
    z.object({
      categories: z.array(z.enum(CLEAR_CATEGORY_IDS)).min(1).max(CLEAR_CATEGORY_IDS.length),
    }),
  ).answers<ClearingReport>(),
});
