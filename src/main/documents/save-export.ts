import { basename, extname } from 'node:path';

import { replaceFile } from '#node/files/replace-file';

import { desktop, type DesktopWindow } from '../../desktop/desktop';
import { dialogParent } from '../core/dialog-parent';

interface SaveOptions {
  readonly title?: string;
  /** Of the dialog. Without one it belongs to the window in front. */
  readonly window?: DesktopWindow | undefined;
}

/** Writes what a screen has made to where the user wants it. Nothing when they decide against it. */
export async function saveExport(
  fileName: string,
  content: string | Uint8Array,
  { title = 'Save the export', window = dialogParent() }: SaveOptions = {},
): Promise<{ readonly path: string } | null> {
  const extension = extname(fileName).slice(1);
  const path = await desktop().dialogs.save(
    {
      title,
      proposedPath: basename(fileName),
      filters: extension
        ? [{ name: `${extension.toUpperCase()} file`, extensions: [extension] }]
        : [],
    },
    window,
  );
  if (path === undefined) return null;
  await replaceFile(path, content);
  return { path };
}
