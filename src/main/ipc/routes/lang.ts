/*
 * Relays editor requests to tsIntelService. The id and path name the file in each call; an update
 * hands over the file's content, and completions, hover and definition add an offset into it.
 */
import * as channels from '#shared/channels/lang';

import { tsIntelService } from '../../workspaces/language/ts-intel-service';
import { routesFor } from '../handle';

export const langRoutes = routesFor(channels, {
  update: ({ id, path, content }) => tsIntelService.updateFile(id, path, content),
  completions: ({ id, path, offset }) => tsIntelService.completions(id, path, offset),
  hover: ({ id, path, offset }) => tsIntelService.hover(id, path, offset),
  definition: ({ id, path, offset }) => tsIntelService.definition(id, path, offset),
  diagnostics: ({ id, path }) => tsIntelService.diagnostics(id, path),
  close: ({ id, path }) => tsIntelService.closeFile(id, path),
});
