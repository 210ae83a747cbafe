import { commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';

export const events = eventGroup({});

/** Writing text to the system clipboard. */
export const commands = commandGroup('clipboard', {
  write: {},
});

export const contracts = () => ({
  write: takes(() => z.object({ text: z.string().max(1_000_000) })).answers<void>(),
});
