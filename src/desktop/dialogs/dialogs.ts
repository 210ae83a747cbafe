/*
 * Makes the open, save and message dialogs out of pages shown in host panels. Each call builds the
 * complete HTML first, opens a panel with it, lets a runner talk to the page until there is an
 * answer, and then closes the panel. Open and save share one path, which also reads and extends a
 * list of recent folders common to all calls on the same object.
 */
import { stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute } from 'node:path';

import type { AppFolders, Dialogs, DesktopWindow } from '../desktop';
import type { HostContext } from '../host-context';
import { dialogDocument } from './dialog-document';
import type { FileDialogSetup } from './dialog-messages';
import { type FileRequest, runFileDialog } from './file-dialog';
import { messageBoxSetup, messageBoxSize, runMessageBox } from './message-box';
import { findPlaces } from './places';
import { createRecentFolders } from './recent-folders';

const FILE_DIALOG = { width: 900, height: 580 };

/**
 * Dialogs that the host draws itself, the same on every system.
 * @param pageFolder holds the built script and style of their page.
 */
export function createDialogs(
  context: Pick<HostContext, 'openPanel'>,
  folders: AppFolders,
  pageFolder: string = import.meta.dirname,
): Omit<Dialogs, 'alert'> {
  // Passed as a function, so the folder can be looked up when it is needed instead of being fixed
  // here.
  const recent = createRecentFolders(() => folders.userData);

  async function chooseFiles(
    title: string,
    startFolder: string | undefined,
    setup: Omit<FileDialogSetup, 'kind' | 'places'>,
    parent: DesktopWindow | undefined,
  ): Promise<string[]> {
    const recentFolders = await recent.list();
    const places = await findPlaces(folders, recentFolders);
    // The caller's folder goes first, then the first recent one, then Documents. Whichever it is
    // may have been deleted since, hence the climb to one that exists.
    const request: FileRequest = {
      purpose: setup.purpose,
      filters: setup.filters,
      startFolder: await nearestFolder(startFolder ?? recentFolders[0] ?? folders.documents),
      home: folders.home,
    };
    // Comes before the panel, so a page file that can't be read rejects the call without leaving
    // an empty panel open.
    const html = await dialogDocument(pageFolder, { kind: 'file', places, ...setup }, parent);
    const panel = await context.openPanel({ title, ...FILE_DIALOG, html, parent });
    const paths = await runFileDialog(panel, request);
    panel.close();
    // What the user chose counts, whether or not the folder can be remembered.
    if (paths[0] !== undefined) await recent.add(dirname(paths[0])).catch(() => {});
    return paths;
  }

  return {
    open: (
      { title, choose, several = false, newFolder = false, startFolder, ...options },
      parent,
    ) =>
      chooseFiles(
        title ?? (choose === 'folder' ? 'Choose a folder' : 'Open'),
        startFolder,
        {
          purpose: choose,
          several: several && choose === 'files',
          newFolder,
          button: options.buttonLabel ?? (choose === 'folder' ? 'Choose' : 'Open'),
          name: '',
          filters: options.filters ?? [],
        },
        parent,
      ),
    async save({ title = 'Save', buttonLabel = 'Save', proposedPath = '', filters = [] }, parent) {
      // "/data/notes.md" starts in "/data" with the name "notes.md". A relative "data/notes.md"
      // gives only the name, and the folder is chosen as if none were proposed. Cancelling leaves
      // the list empty and `path` undefined.
      const [path] = await chooseFiles(
        title,
        isAbsolute(proposedPath) ? dirname(proposedPath) : undefined,
        {
          purpose: 'save',
          several: false,
          newFolder: true,
          button: buttonLabel,
          name: basename(proposedPath),
          filters,
        },
        parent,
      );
      return path;
    },
    async message(options, parent) {
      const setup = messageBoxSetup(options);
      const html = await dialogDocument(pageFolder, setup, parent);
      const panel = await context.openPanel({
        title: options.title,
        ...messageBoxSize(setup),
        html,
        parent,
      });
      const answer = await runMessageBox(panel, setup);
      // Also runs when the user has closed the panel, so a host's `close` must bear being called
      // on a closed one.
      panel.close();
      return answer;
    },
  };
}

/** The folder, or the first above it that exists. */
async function nearestFolder(path: string): Promise<string> {
  // Any failure of `stat` counts as missing, and a file gives way to its folder. With only "/data"
  // present, "/data/gone/deeper" takes three rounds. The root is its own `dirname`, which ends the
  // climb.
  const stats = await stat(path).catch(() => undefined);
  return stats?.isDirectory() || dirname(path) === path ? path : nearestFolder(dirname(path));
}
