/*
 * Joins the folders, the single-instance check, the window list and the quit events into one
 * application object. Quitting first asks the listeners, then closes the windows, and ends the
 * process only if none is left.
 */
import { findAppFolders } from './app-folders';
import type { DesktopApp, Refusable } from './desktop';
import { createEventSource, isRefused } from './system/event-source';
import { relaunchAtExit } from './system/relaunch';
import { createSingleInstance } from './system/single-instance';
import type { WindowList } from './windows/window-list';

interface Setup {
  /** The folder of the application's own files, and that of the screens' files. */
  readonly folder: string;
  readonly resources: string;
  readonly windows: WindowList;
  ready(): Promise<void>;
  windowUnderWay(): Promise<void>;
}

export function createApp({
  folder,
  resources,
  windows,
  ready,
  windowUnderWay,
}: Setup): DesktopApp {
  const folders = findAppFolders('Orvane', resources);
  const instance = createSingleInstance();
  const beforeQuit = createEventSource<Refusable>();
  const willQuit = createEventSource();
  // Where an application is a program like any other, addresses and folders come as arguments, and
  // signals end it.
  const never = <Event>() => createEventSource<Event>().on;
  // True while `quit` closes the windows. It stops nested calls and keeps the listener for the
  // last closed window silent.
  let isQuitting = false;

  return {
    packaged: import.meta.filename.endsWith('.js'),
    executable: process.argv[1] ?? process.execPath,
    folder,
    folders,
    setIdentity: (name) => void (process.title = name),
    // Has to come before the single instance is requested, which reads the folder at the time of
    // the call.
    setUserDataFolder: (path) => void (folders.userData = path),

    ready,
    windowUnderWay,
    async requestSingleInstance() {
      // The first argument, the runtime's own path, is left out; the script's path stays in.
      const launch = { args: process.argv.slice(1), folder: process.cwd() };
      return instance.request(folders.userData, launch).catch((cause: Error) => {
        // Only the file system and the database put a code on their errors.
        if (!('code' in cause)) throw cause;
        const message = `Orvane cannot write to its data folder, ${folders.userData}: ${cause.message}`;
        throw new Error(message, { cause });
      });
    },
    onSecondInstance: instance.onSecondInstance,
    onOpenAddress: never(),
    onOpenPath: never(),
    onActivate: never(),
    onPowerOff: never(),
    onAllWindowsClosed: (listener) =>
      windows.onAllClosed(() => {
        if (!isQuitting) listener();
      }),

    quit() {
      // A refusal ends it here, before a window has been touched.
      if (isQuitting || isRefused(beforeQuit.emit)) return;
      isQuitting = true;
      for (const window of windows.all()) window.close();
      // If a window is still there, the flag falls back to false: the application goes on, and a
      // later call asks everybody again.
      isQuitting = windows.all().length === 0;
      if (!isQuitting) return;
      // The process exits right after this, so listeners must finish synchronously; a promise they
      // start is not waited for.
      willQuit.emit();
      process.exit(0);
    },
    onBeforeQuit: beforeQuit.on,
    onWillQuit: willQuit.on,
    // Asks nobody and closes no windows, unlike `quit`.
    exit: (code) => process.exit(code),
    relaunch: relaunchAtExit,
    bringToFront() {},
  };
}
