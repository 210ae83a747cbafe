/*
 * Declares the clipboard write command, which takes at most 1,000,000 characters and answers
 * nothing.
 */
import { z } from 'zod';

import { IPC } from '#shared/channels';
import { takes } from '#shared/commands/declare';

export const clipboardCommands = {
  [IPC.clipboard.write]: takes(() => z.object({ text: z.string().max(1_000_000) })).answers<void>(),
};
