/*
 * Rescues work that fails only because its files are not where the spec lists them. The spec's
 * text is rewritten to name the files that exist, a new contract is derived from it, and the work
 * is inspected once more against that contract. Only when this passes is the new text written to
 * disk, and only if the spec still reads as it did when the attempt was opened.
 */
import { statSync } from 'node:fs';

import { replaceFile } from '#node/files/replace-file';
import type { SpecAssuranceResult, SpecCompletionContract } from '#shared/records/project';

import { projectSpecRepo } from '../../../database/repos/project-spec-repo';
import { resolveInWorkspace } from '../../../security/path-guard';
import { reconcileSpecDeliverables } from '../../quality/reconcile-deliverables';
import { onlyPlacementFailed } from '../../quality/spec-repair';
import { readDocument, specPath } from '../../specs/project-texts';
import { inProjectTurn } from '../../specs/project-turns';
import type { Build } from '../build';
import { inspect, type Verdict, type Work } from './judge-work';
import { contractOf, type OpenAttempt } from './open-attempt';

interface Reconciled {
  readonly text: string;
  readonly contract: SpecCompletionContract;
  readonly assurance: SpecAssuranceResult;
}

/**
 * Brings the spec's list of files in line with those that were built, when nothing else is wrong. Null
 * when that does not help, or when somebody has changed the spec meanwhile.
 */
export async function reconcilePlacement(
  build: Build,
  attempt: OpenAttempt,
  { assurance, gateFailures, gateError, gateEvidence }: Verdict,
  work: Work,
): Promise<Reconciled | null> {
  if (gateError || !onlyPlacementFailed(assurance, gateFailures)) return null;
  const { project, spec, text: built } = attempt;
  // Folders and empty files do not count as built. A path that is missing or cannot be resolved in
  // the workspace throws, and is taken as not filled.
  const isFilled = (path: string) => {
    try {
      const stats = statSync(resolveInWorkspace(project.workspaceRoot, path));
      return stats.isFile() && stats.size > 0;
    } catch {
      return false;
    }
  };
  const text = reconcileSpecDeliverables({
    content: built,
    existingListed: work.contract.expectedPaths.map(({ path }) => path).filter(isFilled),
    producedFiles: work.changedFiles.filter(isFilled),
    reconciledAt: new Date().toISOString(),
  });
  if (text === null) return null;
  // Comes from the new text, since the old contract still expects the old paths.
  const contract = contractOf(build, {
    spec,
    content: text,
    allSpecs: projectSpecRepo.listByProject(project.id),
    rules: build.rules,
    skills: build.skills,
  });
  // The gates are not run again. Their evidence still holds, because no file of the work has
  // changed since.
  const again = await inspect(attempt, { ...work, contract }, gateEvidence);
  if (again.status === 'failed' || again.status === 'blocked') return null;
  // Comparing and writing happen in one turn of the project. If the text on disk differs from the
  // one that was built, it is left alone and the reconciliation is given up.
  const isWritten = await inProjectTurn(project.id, async () => {
    if ((await readDocument(project, spec.fileName)) !== built) return false;
    await replaceFile(specPath(project, spec.fileName), text);
    return true;
  });
  return isWritten ? { text, contract, assurance: again } : null;
}
