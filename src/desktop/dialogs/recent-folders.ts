import { mkdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { z } from 'zod';

import { replaceFile } from '#node/files/replace-file';

const MOST = 6;

export interface RecentFolders {
  /** The folders from which the user last took or saved something, the latest first. */
  list(): Promise<string[]>;
  add(folder: string): Promise<void>;
}

/** Remembers folders in the user data, because the next dialog most often needs the same ones. */
export function createRecentFolders(userData: () => string): RecentFolders {
  const file = () => join(userData(), 'recent-folders.json');

  async function list(): Promise<string[]> {
    try {
      return z.array(z.string()).parse(JSON.parse(await readFile(file(), 'utf8')));
    } catch {
      return []; // Missing or damaged: the list fills again as dialogs are used.
    }
  }

  return {
    list,
    async add(folder) {
      const others = (await list()).filter((path) => path !== folder);
      await mkdir(dirname(file()), { recursive: true });
      await replaceFile(file(), JSON.stringify([folder, ...others].slice(0, MOST)));
    },
  };
}
