/*
 * Declares the commands that let the user pick a folder and that read or trim the list of recent
 * ones. Removing and clearing answer a list too, as reading does.
 */
import { MINUTE, answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { RecentFolder } from '#shared/records/workspace';

export const events = eventGroup({});

/** The folders that the user opened last. */
export const commands = commandGroup('task', {
  selectFolder: { timeLimit: 30 * MINUTE },
  recentFolders: {},
  removeRecentFolder: {},
  clearRecentFolders: {},
});

/**
 * Keys match those in `commands`, which hold the time limits.
 */
export const contracts = () => ({
  /** Null when the user cancelled. */
  selectFolder: answers<{ readonly path: string } | null>(),
  recentFolders: answers<readonly RecentFolder[]>(),
  removeRecentFolder: takes(() => z.object({ path: z.string() })).answers<
    readonly RecentFolder[]
  >(),
  clearRecentFolders: answers<readonly RecentFolder[]>(),
});
