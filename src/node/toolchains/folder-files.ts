import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

/** Small questions about the files at the top of a folder. None of them fails. */

const MAX_FILE_BYTES = 500_000;

/** The first of the names that exists in a folder. */
export const findIn = (folder: string, ...names: string[]): string | undefined =>
  names.find((name) => existsSync(join(folder, name)));

/** The names of the files and folders there that match. */
export function filesMatching(folder: string, pattern: RegExp): string[] {
  try {
    return readdirSync(folder).filter((name) => pattern.test(name));
  } catch {
    return [];
  }
}

export const hasFileMatching = (folder: string, pattern: RegExp): boolean =>
  filesMatching(folder, pattern).length > 0;

/** The text of a small file; empty when it cannot be read. */
export function readText(folder: string, name: string): string {
  const path = join(folder, name);
  try {
    return statSync(path).size <= MAX_FILE_BYTES ? readFileSync(path, 'utf8') : '';
  } catch {
    return '';
  }
}

/** Whether a file holds a word, which is given in small letters. */
export const mentions = (folder: string, name: string, word: string): boolean =>
  readText(folder, name).toLowerCase().includes(word);

/** The names below one of the fields of a JSON file that have a text. */
export function readFields(folder: string, name: string, field: string): string[] {
  try {
    const value: unknown = Object(JSON.parse(readText(folder, name)))[field];
    return Object.entries(Object(value)).flatMap(([key, text]) =>
      typeof text === 'string' && text.trim() ? key : [],
    );
  } catch {
    return [];
  }
}
