/*
 * Connects the scan calls to the functions that do the work and serves them in a thread. Handlers
 * whose input already fits are passed on as they are, the others unpack it first. A handler may be
 * synchronous, since runThread awaits the result either way and sends back what it throws as a
 * failure.
 */
import { readdirSync } from 'node:fs';

import type { ScanCalls } from '#shared/worker-calls/scan';

import { runThread } from '../runtime/run-thread';
import { declaredDependencies } from './declared-dependencies';
import { fileStates } from './file-states';
import { findCovered } from './find-covered';
import { lookAt } from './file-hashes';
import { findLines } from './find-lines';
import { folderManifest } from './folder-manifest';
import { hasNewer } from './has-newer';
import { keepBeforeReplacing, keptAmong, readKept, releaseKept } from './kept-contents';
import { outputState } from './output-state';
import { projectMarkers } from './project-markers';
import { projectTree } from './project-tree';
import { scanForSecrets } from './scan-for-secrets';
import { scriptSymbols } from './script-symbols';

runThread<ScanCalls>({
  // Lists one level only. The slash marks folders, so the filter drops a .git folder but keeps a
  // file of that name.
  list: ({ folder }) =>
    readdirSync(folder, { withFileTypes: true })
      .map((entry) => (entry.isDirectory() ? `${entry.name}/` : entry.name))
      .filter((name) => name !== '.git/')
      .sort(),
  tree: ({ root }) => projectTree(root),
  symbols: ({ root }) => scriptSymbols(root),
  search: findLines,
  look: lookAt,
  hasNewer: ({ root, than }) => hasNewer(root, than),
  outputState: ({ root }) => outputState(root),
  manifest: folderManifest,
  keepFile: keepBeforeReplacing,
  keptAmong,
  readKept,
  releaseKept,
  markers: ({ root }) => projectMarkers(root),
  fileStates,
  dependencies: ({ root }) => declaredDependencies(root),
  secrets: ({ root }) => scanForSecrets(root),
  findCovered: ({ root, folder, patterns }) => findCovered(root, folder, patterns),
});
