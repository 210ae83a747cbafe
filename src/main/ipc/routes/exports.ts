/*
 * Hands a file name and its text to saveExport, whose result becomes the reply.
 */
import * as channels from '#shared/channels/exports';

import { saveExport } from '../../documents/save-export';
import { routesFor } from '../handle';

export const exportsRoutes = routesFor(channels, {
  save: ({ fileName, text }) => saveExport(fileName, text),
});
