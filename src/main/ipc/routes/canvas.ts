/*
 * Publishes a piece of canvas HTML as a preview and answers with whatever the publisher returns.
 */
import * as channels from '#shared/channels/canvas';

import { publishCanvasPreview } from '../../security/canvas-preview';
import { routesFor } from '../handle';

export const canvasRoutes = routesFor(channels, {
  createPreview: ({ html, id, isClosed }) => publishCanvasPreview(html, id, isClosed),
});
