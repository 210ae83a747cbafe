import { carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import type { Terminal, TerminalExit, TerminalOutput } from '#shared/records/workspace';

export const events = eventGroup({
  /** What a terminal wrote, in order. All of it comes before its exit. */
  terminalOutput: carries<TerminalOutput>(),
  /** An interactive terminal ended. */
  terminalExit: carries<TerminalExit>(),
});

/** Terminals in the workspaces of tasks. Their output and their end are told as events. */
export const commands = commandGroup('terminal', {
  create: {},
  write: {},
  resize: {},
  busy: {},
  kill: {},
});

/** `id` names the task in whose workspace the terminal runs. */
const terminalSchema = () => z.object({ id: z.string(), terminalId: z.string() });

type Done = { readonly ok: true };

export const contracts = () => ({
  create: takes(idSchema).answers<Terminal>(),
  write: takes(() => terminalSchema().extend({ data: z.string().max(20_000) })).answers<Done>(),
  resize: takes(() =>
    terminalSchema().extend({ cols: z.int().min(2).max(500), rows: z.int().min(2).max(300) }),
  ).answers<Done>(),
  /** Whether a command runs in it, also one in the background. */
  busy: takes(terminalSchema).answers<boolean>(),
  kill: takes(terminalSchema).answers<Done>(),
});
