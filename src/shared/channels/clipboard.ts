import { commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';

export const events = eventGroup({});

/** Writing to the system clipboard. */
export const commands = commandGroup('clipboard', {
  write: {},
});

export const contracts = () => ({
  write: takes(() =>
    z.object({
      text: z.string().max(1_000_000),
      /** The same with its look, for programs that show one. */
      html: z.string().max(1_000_000).optional(),
    }),
  ).answers<void>(),
});
