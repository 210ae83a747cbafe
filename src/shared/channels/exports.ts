import { MINUTE, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';

export const events = eventGroup({});

/** Files that a screen has made for the user. */
export const commands = commandGroup('exports', {
  save: { timeLimit: 30 * MINUTE },
});

export const contracts = () => ({
  /** Asks where to, and tells where the file lies. Nothing when the user decided against it. */
  save: takes(() =>
    z.strictObject({ fileName: z.string().min(1).max(200), text: z.string().max(200_000_000) }),
  ).answers<{ readonly path: string } | null>(),
});
