/*
 * Declares the contract for creating a canvas preview: HTML up to a shared length limit goes in,
 * with an optional id of at most 64 characters, and an id with its URL comes back.
 */
import { z } from 'zod';

import { CANVAS_PREVIEW_MAX_CHARS } from '#shared/canvas-preview';
import { IPC } from '#shared/channels';
import { takes } from '#shared/commands/declare';

export const canvasCommands = {
  [IPC.canvas.createPreview]: takes(() =>
    z.object({
      html: z.string().max(CANVAS_PREVIEW_MAX_CHARS),
      id: z.string().max(64).optional(),
    }),
  ).answers<{ id: string; url: string }>(),
};
