import { readdirSync } from 'node:fs';

import type { ScanCalls } from '#shared/scan-work';

import { runThread } from '../runtime/run-thread';
import { findCovered } from './find-covered';
import { hashFiles } from './file-hashes';
import { findLines } from './find-lines';
import { projectTree } from './project-tree';
import { scriptSymbols } from './script-symbols';

runThread<ScanCalls>({
  list: ({ folder }) =>
    readdirSync(folder, { withFileTypes: true })
      .map((entry) => (entry.isDirectory() ? `${entry.name}/` : entry.name))
      .filter((name) => name !== '.git/')
      .sort(),
  tree: ({ root }) => projectTree(root),
  symbols: ({ root }) => scriptSymbols(root),
  search: findLines,
  hashes: ({ root, protectedPaths }) => hashFiles(root, protectedPaths),
  findCovered: ({ root, folder, patterns }) => findCovered(root, folder, patterns),
});
