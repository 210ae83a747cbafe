import { existsSync } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { replaceFile } from '#node/files/replace-file';

import { desktop } from '../../desktop/desktop';
import { runSystemTool } from './run-system-tool';
import { desktopEntry } from './start-command';

const ENTRY = 'orvane.desktop';
const SCHEME = 'x-scheme-handler/orvane';
const FOLDERS = 'inode/directory';

const entryFile = (): string => {
  const { XDG_DATA_HOME } = process.env;
  const data = XDG_DATA_HOME || join(desktop().app.folders.home, '.local/share');
  return join(data, 'applications', ENTRY);
};

export const hasDesktopEntry = (): boolean => existsSync(entryFile());
export const opensLinks = async (): Promise<boolean> => (await defaultFor(SCHEME)) === ENTRY;
export const removeDesktopEntry = (): Promise<void> => rm(entryFile(), { force: true });

/** Puts Orvane into the menus of the desktop and of its folders, and has it open its own links. */
export async function writeDesktopEntry(launcher: string, icon: string): Promise<void> {
  const file = entryFile();
  const fileManager = await defaultFor(FOLDERS);
  // As the only program for folders, Orvane would be the file manager.
  const entry = desktopEntry(launcher, icon, fileManager !== undefined);
  if ((await readFile(file, 'utf8').catch(() => undefined)) !== entry) {
    await mkdir(dirname(file), { recursive: true });
    await replaceFile(file, entry, { mode: 0o644 });
    await runSystemTool('update-desktop-database', [dirname(file)]).catch(() => {});
    // Where the user has never chosen a file manager, the newest entry may take its place.
    if (fileManager && (await defaultFor(FOLDERS)) !== fileManager) {
      await makeDefault(fileManager, FOLDERS);
    }
  }
  if (!(await opensLinks())) await makeDefault(ENTRY, SCHEME);
}

/** The entry of the program that opens something, when the desktop has one. */
async function defaultFor(type: string): Promise<string | undefined> {
  const answer = await runSystemTool('xdg-mime', ['query', 'default', type]).catch(() => '');
  return /^\S+\.desktop$/m.exec(answer)?.[0];
}

const makeDefault = (entry: string, type: string): Promise<unknown> =>
  runSystemTool('xdg-mime', ['default', entry, type]).catch(() => {});
