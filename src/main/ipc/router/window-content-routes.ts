/*
 * Gives pages two things through the main process: writing text to the clipboard and publishing
 * HTML as a canvas preview.
 */
import { IPC } from '#shared/channels';

import { desktop } from '../../../desktop/desktop';
import { publishCanvasPreview } from '../../security/canvas-preview';
import { handle } from '../handle';

/** What pages cannot do themselves. */
export function registerWindowContentRoutes(): void {
  handle(IPC.clipboard.write, ({ text }) => desktop().system.writeClipboard(text));
  handle(IPC.canvas.createPreview, ({ html, id }) => publishCanvasPreview(html, id));
}
