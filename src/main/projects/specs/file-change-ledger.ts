import type { WorkspaceOutputState } from '#shared/worker-calls/scan';

import { now } from '../../database/client';
import { fileChangeRepo } from '../../database/repos/file-change-repo';

const portable = (path: string): string => path.replaceAll('\\', '/');

/** Notes down what the build of a spec changed, each file once: as it was before the first change. */
export function recordWorkspaceChangeEvidence(
  specId: string,
  before: WorkspaceOutputState,
  after: WorkspaceOutputState,
  changedFiles: readonly string[],
): void {
  const known = new Set(fileChangeRepo.listByTask(specId).map(({ file }) => portable(file)));
  const timestamp = now();
  for (const file of new Set(changedFiles.map(portable))) {
    if (known.has(file)) continue;
    const [beforeHash, afterHash] = [before.get(file) ?? '', after.get(file) ?? ''];
    fileChangeRepo.record(specId, { file, beforeHash, afterHash, timestamp });
  }
}
