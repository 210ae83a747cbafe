/*
 * Writes text, along with its HTML form, to the system clipboard through the installed desktop.
 */
import * as channels from '#shared/channels/clipboard';

import { desktop } from '../../../desktop/desktop';
import { routesFor } from '../handle';

export const clipboardRoutes = routesFor(channels, {
  write: ({ text, html }) => desktop().system.writeClipboard(text, html),
});
