import { basename, extname } from 'node:path';

import * as channels from '#shared/channels/exports';

import { desktop } from '../../../desktop/desktop';
import { replaceFile } from '../../../node/files/replace-file';
import { dialogParent } from '../../core/dialog-parent';
import { routesFor } from '../handle';

export const exportsRoutes = routesFor(channels, {
  save: async ({ fileName, text }) => {
    const extension = extname(fileName).slice(1);
    const path = await desktop().dialogs.save(
      {
        title: 'Save the export',
        proposedPath: basename(fileName),
        filters: extension
          ? [{ name: `${extension.toUpperCase()} file`, extensions: [extension] }]
          : [],
      },
      dialogParent(),
    );
    if (path === undefined) return null;
    await replaceFile(path, text);
    return { path };
  },
});
