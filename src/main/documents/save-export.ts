import { basename, extname } from 'node:path';

import { replaceFile } from '#node/files/replace-file';

import { desktop } from '../../desktop/desktop';
import { dialogParent } from '../core/dialog-parent';

/** Writes what a screen has made to where the user wants it. Nothing when they decide against it. */
export async function saveExport(
  fileName: string,
  text: string,
): Promise<{ readonly path: string } | null> {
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
}
