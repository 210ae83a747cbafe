import { join } from 'node:path';

import { mayHoldCovered, pathTest } from '#shared/agent/path-patterns';

import { readFolder } from './walk';

/** The first path in the folder that one of the patterns covers, be it a file, a folder or a link. */
export function findCovered(
  root: string,
  folder: string,
  patterns: readonly string[],
): string | undefined {
  const isCovered = pathTest(patterns);
  const find = (path: string): string | undefined => {
    if (isCovered(path)) return path;
    return mayHoldCovered(path, patterns) ? findIn(path) : undefined;
  };
  const findIn = (parent: string): string | undefined => {
    for (const entry of readFolder(join(root, parent))) {
      const path = `${parent}/${entry.name}`;
      const found = entry.isDirectory() ? find(path) : isCovered(path) ? path : undefined;
      if (found) return found;
    }
    return undefined;
  };
  return find(folder);
}
