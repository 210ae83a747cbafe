/*
 * Assembles a record of a project from three sources: the spec texts, the file changes stored in
 * the database, and the folder as it is now. The list of specs is read once, and its order carries
 * through the manifest, the contract hash and the evidence. The folder must be there, because the
 * ledger compares stored changes with the files in it. The checksum comes last, over all the other
 * fields.
 */
import { hash } from 'node:crypto';

import type { BuildCapsule } from '#shared/projects/build-capsule';
import { capsuleChecksum } from '#shared/projects/capsule-checksum';
import type { Project, ProjectSpec } from '#shared/records/project';

import { fileChangeRepo } from '../../database/repos/file-change-repo';
import { projectRepo } from '../../database/repos/project-repo';
import { folderReader } from '../../workers/folder-reader';
import { refuseMissing } from '../specs/project-folder';
import { specDocuments } from '../specs/spec-documents';

/**
 * Limits distinct paths, not recorded changes: ten changes to one file take up one entry.
 */
const MAX_LEDGER_ENTRIES = 5000;

/** Tells what was built of a project, from what and how it was proved, as its files are now. */
export async function buildProjectCapsule(
  projectId: string,
  appVersion: string,
): Promise<BuildCapsule> {
  const specs = await specDocuments.list(projectId);
  const project = projectRepo.get(projectId);
  if (!project) throw new Error('Project not found.');
  const root = project.workspaceRoot;
  // A folder that is merely out of reach has to stop here, because ledgerOf takes a path without a
  // state for a deleted file.
  refuseMissing(root);
  const specManifest: BuildCapsule['specManifest'][number][] = [];
  for (const { id, title, status, completionContract } of specs) {
    const { content } = await specDocuments.readContent(id);
    specManifest.push({
      specId: id,
      title,
      hash: hash('sha256', content),
      status,
      criteriaCount: completionContract?.acceptanceCriteria.length ?? 0,
    });
  }
  // The contract hash rests on ids and text hashes in list order. Editing, adding or reordering
  // specs changes it; a new title or status alone does not.
  const lines = specManifest.map((entry) => `${entry.specId}:${entry.hash}`);
  const fileChangeLedger = await ledgerOf(root, specs);
  const sbom = await folderReader(root).call('dependencies', { root });
  // One instant serves both capsuleId and exportedAt, so the two cannot disagree.
  const now = new Date();
  // The checksum covers these in this order.
  const capsule = {
    schemaVersion: '1.0.0',
    capsuleId: `capsule-${projectId}-${now.getTime()}`,
    projectId,
    projectName: project.name,
    projectVersion: '1.0.0',
    contractHash: hash('sha256', lines.join('\n')),
    toolchain: { platform: process.platform, arch: process.arch, appVersion },
    specManifest,
    fileChangeLedger,
    verificationEvidence: evidenceOf(project, specs),
    sbom,
    waivers: [],
    exportedAt: now.toISOString(),
  } as const;
  return { ...capsule, integrityChecksum: capsuleChecksum(capsule) };
}

/** What the builds of the specs did to each file, and what it holds now. */
async function ledgerOf(
  root: string,
  specs: readonly ProjectSpec[],
): Promise<BuildCapsule['fileChangeLedger']> {
  const changes = new Map<string, { readonly isNew: boolean; readonly lastHash: string }>();
  for (const { id } of specs) {
    // Later records overwrite the hash, but isNew stays true once set. If spec 1 creates a file
    // (no beforeHash) and spec 2 edits it, the entry keeps isNew and takes the hash of spec 2.
    for (const { file, beforeHash, afterHash } of fileChangeRepo.listByTask(id)) {
      const known = changes.get(file);
      if (!known && changes.size >= MAX_LEDGER_ENTRIES) break;
      changes.set(file, {
        // Another spec may have gone on with what this project created.
        isNew: known?.isNew || !beforeHash,
        lastHash: afterHash ?? '',
      });
    }
  }
  // Sorting makes the order of the ledger independent of which spec touched a file first.
  const paths = [...changes.keys()].sort();
  const states = await folderReader(root).call('fileStates', { root, paths });
  return paths.map((path) => {
    const { isNew = false, lastHash = '' } = changes.get(path) ?? {};
    const state = states.get(path);
    // A file that is gone counts as deleted even if a build created it. It keeps the last recorded
    // hash, as there is no content left to measure.
    if (!state) return { path, hash: lastHash, action: 'delete', bytes: 0 };
    // Hash and size are those of the file now, so edits made by hand after the build show up here.
    return { path, hash: state.hash, action: isNew ? 'create' : 'modify', bytes: state.bytes };
  });
}

const ACCEPTED: readonly ProjectSpec['assuranceStatus'][] = ['verified', 'partially_verified'];

function evidenceOf(
  { verification }: Project,
  specs: readonly ProjectSpec[],
): BuildCapsule['verificationEvidence'] {
  const verifiedAt = verification?.at ?? '';
  // A spec passes only if it is done and its assurance status is accepted too. Without a build
  // time of its own it takes that of the project's verification, or an empty text if there was
  // none.
  const evidence = specs.map(({ id, status, assuranceStatus, assuranceResult, builtAt }) => ({
    specId: id,
    checkCount: assuranceResult?.checks.length ?? 0,
    passed: status === 'done' && ACCEPTED.includes(assuranceStatus),
    verifiedAt: builtAt ?? verifiedAt,
  }));
  // The checks of the whole project add one last entry, and only when there were some: two specs
  // with final checks give three entries.
  if (!verification?.checks.length) return evidence;
  const passed = ['passed', 'no_checks'].includes(verification.status);
  const checkCount = verification.checks.length;
  return [...evidence, { specId: 'project-final-checks', checkCount, passed, verifiedAt }];
}
