/*
 * Declares the one command that takes HTML and answers the id and address of a preview for it. The
 * shared constant caps the HTML in characters, and an empty text passes.
 */
import { CANVAS_PREVIEW_MAX_CHARS } from '#shared/canvas-preview';
import { commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';

export const events = eventGroup({});

/** Sandboxed canvas previews. */
export const commands = commandGroup('canvas', {
  createPreview: {},
});

export const contracts = () => ({
  createPreview: takes(() =>
    z.object({
      html: z.string().max(CANVAS_PREVIEW_MAX_CHARS),
      id: z.string().max(64).optional(),
      /** Nothing from the web loads with it. */
      isClosed: z.boolean().optional(),
    }),
  ).answers<{ id: string; url: string }>(),
});
