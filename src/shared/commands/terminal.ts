import { z } from 'zod';

import { IPC } from '#shared/channels';
import { takes } from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import type { Terminal } from '#shared/records/workspace';

/** `id` names the task in whose workspace the terminal runs. */
const terminalSchema = () => z.object({ id: z.string(), terminalId: z.string() });

type Done = { readonly ok: true };

/** Terminals in the workspaces of tasks. Their output and their end are told as events. */
export const terminalCommands = {
  [IPC.terminal.create]: takes(() => idSchema).answers<Terminal>(),
  [IPC.terminal.write]: takes(() =>
    terminalSchema().extend({ data: z.string().max(20_000) }),
  ).answers<Done>(),
  [IPC.terminal.resize]: takes(() =>
    terminalSchema().extend({ cols: z.int().min(2).max(500), rows: z.int().min(2).max(300) }),
  ).answers<Done>(),
  [IPC.terminal.kill]: takes(terminalSchema).answers<Done>(),
};
