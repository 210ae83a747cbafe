/*
 * Decides what a file dialog shows and which paths it returns, while the page only sends requests.
 * Each valid message goes through answer to one handler, and whatever that handler throws goes
 * back to the page as a problem, so the dialog stays open for another try. The handlers share the
 * folder last opened, from which names are resolved, and a counter that tells which reading is
 * current. The first call of finish settles the promise; later ones change nothing.
 */
import { constants } from 'node:fs';
import { access, mkdir, stat } from 'node:fs/promises';
import { basename, dirname, join, parse, relative, resolve, sep } from 'node:path';

import { checkFileName } from '#node/files/check-file-name';

import type { FileFilter } from '../desktop';
import type { Panel } from '../host-context';
import {
  type FileDialogSetup,
  type FromFileDialog,
  type Place,
  readFromFileDialog,
  type ToFileDialog,
} from './dialog-messages';
import { readFolder } from './folder-reader';

export interface FileRequest {
  readonly purpose: FileDialogSetup['purpose'];
  readonly filters: readonly FileFilter[];
  readonly startFolder: string;
  readonly home: string;
}

type Choice = Extract<FromFileDialog, { choose: unknown }>;

/** What went wrong with a path, by the code of the failure. */
const REASONS: Partial<Record<string, string>> = {
  ENOENT: 'does not exist',
  ENOTDIR: 'does not exist',
  EACCES: 'is not open to you',
  EPERM: 'is not open to you',
  EEXIST: 'exists already',
  EROFS: 'is on a disk that can only be read',
  ENOSPC: 'does not fit on the disk',
  ENAMETOOLONG: 'has too long a name',
};

/**
 * Runs a file dialog to its end and returns what the user chose; nothing means cancelled. The page
 * only shows and asks: what exists and what an answer means is decided here.
 */
export function runFileDialog(panel: Panel, request: FileRequest): Promise<string[]> {
  // Renamed because resolve already stands for the path function used below.
  const { promise, resolve: finish } = Promise.withResolvers<string[]>();
  const tell = (message: ToFileDialog) => panel.send(message);
  let folder = request.startFolder;
  let reading = 0;

  /** Shows a folder; its entries follow as they are read. */
  async function show(path: string, select = stepTowards(folder, path)): Promise<void> {
    // Each call takes a new number, so a reading overtaken by a later one notices at its next
    // batch and stops before sending it.
    const ours = ++reading;
    let isOpen = false;
    // An empty folder still yields one empty batch, so the page hears of it too. A folder that
    // cannot be opened throws before the first batch, and the variable folder keeps its value.
    for await (const entries of readFolder(path)) {
      if (ours !== reading) return;
      if (!isOpen) tell({ folder: path, trail: trailTo(path, request.home), select });
      isOpen = true;
      folder = path;
      tell({ entries, complete: false });
    }
    if (ours === reading) tell({ entries: [], complete: true });
  }

  async function goTo(text: string): Promise<void> {
    const path = pathFrom(text);
    if (await isFolder(path)) return show(path);
    // When choosing a folder or saving, the path of a file leads to its folder, with that file
    // selected.
    if (request.purpose !== 'files') return show(dirname(path), basename(path));
    finish([path]);
  }

  async function createFolder(text: string): Promise<void> {
    const name = checkFileName(text.trim());
    // Without the recursive option, mkdir fails on a name that is taken, which reaches the user as
    // "exists already".
    await mkdir(join(folder, name));
    await show(join(folder, name));
  }

  const choose: Record<FileRequest['purpose'], (choice: Choice) => Promise<void>> = {
    async files({ choose: names }) {
      const paths = names.map((name) => join(folder, name));
      for (const path of paths) {
        if (!(await isFolder(path))) continue;
        // A single folder is opened; among several names it is refused, as it cannot be part of
        // the answer.
        if (paths.length === 1) return show(path);
        throw new Error(`"${basename(path)}" is a folder. Choose files only.`);
      }
      // An empty list would mean cancelled, so nothing happens without a selection.
      if (paths.length > 0) finish(paths);
    },
    async folder({ choose: [name = '.'] }) {
      // Without a selection the name is ".", which joins to the shown folder itself.
      const path = join(folder, name);
      if (!(await isFolder(path))) throw new Error(`"${name}" is not a folder.`);
      finish([path]);
    },
    async save({ choose: [text = ''], filter, replace }) {
      if (text.trim() === '') throw new Error('Type a name for the file.');
      const typed = pathFrom(text);
      // A new file does not exist yet, so a failing stat counts as "not a folder" here instead of
      // ending the attempt.
      if (await isFolder(typed).catch(() => false)) return show(typed);
      const path = withEnding(typed, request.filters[filter]);
      checkFileName(basename(path));
      // A missing or write-protected folder is reported before the user is asked about replacing
      // anything.
      await access(dirname(path), constants.W_OK);
      const exists = await stat(path).catch(() => undefined);
      // The added ending can lead to a folder after all: "notes" may have become "notes.txt".
      if (exists?.isDirectory()) return show(path);
      // Leaves the promise open; once the user agrees, the page sends its choice again with
      // replace set.
      if (exists && !replace) return tell({ replace: basename(path) });
      if (exists) await access(path, constants.W_OK);
      finish([path]);
    },
  };

  /** What the user wrote, seen from the folder that is shown. */
  function pathFrom(text: string): string {
    // "~" and "~/a" start at home, but "~a" stays a name in the shown folder. An absolute path
    // replaces the folder altogether.
    return resolve(folder, text.trim().replace(/^~(?=$|[\\/])/, request.home));
  }

  async function answer(asked: FromFileDialog): Promise<void> {
    if ('show' in asked) await show(resolve(folder, asked.show));
    else if ('typed' in asked) await goTo(asked.typed);
    else if ('createFolder' in asked) await createFolder(asked.createFolder);
    else if ('choose' in asked) await choose[request.purpose](asked);
    else finish([]);
  }

  const attempt = (action: Promise<void>) =>
    action.catch((failure: unknown) => tell({ problem: explain(failure) }));
  panel.onMessage((message) => {
    const asked = readFromFileDialog(message);
    if (asked) void attempt(answer(asked));
  });
  panel.onClosed(() => finish([]));
  void attempt(show(folder));
  return promise;
}

async function isFolder(path: string): Promise<boolean> {
  return (await stat(path)).isDirectory();
}

/** On the way up, the name of the folder that the user comes from. */
function stepTowards(from: string, to: string): string | undefined {
  // From /a/b/c up to /a the relative path is "b/c", which gives "b". From /a down to /a/b it is
  // "..", so nothing is selected.
  const [step] = relative(to, from).split(sep);
  return step === '..' ? undefined : step;
}

function trailTo(path: string, home: string): Place[] {
  const { root } = parse(path);
  // The separator keeps /home/me2 from counting as part of /home/me.
  const isAtHome = path === home || path.startsWith(home + sep);
  const start: Place = isAtHome
    ? { symbol: 'home', label: 'Home', path: home }
    : { symbol: 'disk', label: root === '/' ? 'Computer' : root, path: root };
  // At the start itself the relative path is empty, and the filter drops the empty step that split
  // makes of it.
  const steps = relative(start.path, path).split(sep).filter(Boolean);
  return [
    start,
    ...steps.map((label, index): Place => ({
      symbol: 'folder',
      label,
      path: join(start.path, ...steps.slice(0, index + 1)),
    })),
  ];
}

/** Adds the ending of the chosen kind of file, unless the name has one of its endings. */
function withEnding(path: string, filter: FileFilter | undefined): string {
  const endings = filter?.extensions ?? [];
  const [first] = endings;
  // With jpg and jpeg, "photo.JPEG" stays as it is and "photo" becomes "photo.jpg".
  const fits = endings.some(
    (ending) => ending === '*' || path.toLowerCase().endsWith(`.${ending.toLowerCase()}`),
  );
  return first === undefined || fits ? path : `${path}.${first}`;
}

function explain(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure);
  const reason = 'code' in failure ? REASONS[String(failure.code)] : undefined;
  // A failure with a known code and a path gives a sentence such as "/x" does not exist; others
  // keep their own message.
  return reason && 'path' in failure ? `"${failure.path}" ${reason}.` : failure.message;
}
