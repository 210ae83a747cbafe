/*
 * Writes an arrival into the database and answers how many rows that took, or null when something
 * here has moved on and the arrival was left unwritten. Projects also bring files, so they wait
 * for their turns, get folders first and are checked again right before the records, and then the
 * files, are written.
 */
import { existsSync } from 'node:fs';

import type { SyncCollectionId } from '#shared/channels/sync';
import { type Arrival, folderAway } from '#shared/worker-calls/sync';

import { projectRepo } from '../database/repos/project-repo';
import { reconcileIndexStateForProfile, startIndexing } from '../knowledge/knowledge-index-service';
import { knowledgeRepo } from '../database/repos/knowledge-repo';
import { isRunning } from '../projects/build-registry';
import {
  prepareProjectFolder,
  removeFolder,
  uniqueWorkspaceRoot,
} from '../projects/specs/project-folder';
import { syncFromDisk } from '../projects/specs/spec-sync';
import { arrivingFiles, inProjectTurns, projectsOf } from './arriving-files';
import { pauseWithoutWorkflow } from './pause-without-workflow';
import { writeRecords } from './write-records';

interface Receipt {
  /** Whether nothing here has changed since the snapshot that the arrival was compared with. */
  readonly isCurrent: () => boolean;
  /** Stored together with the records. */
  readonly alongside: () => void;
}

/** Makes the records here those that came. Null when something changed here just now. */
export async function receive(
  collection: SyncCollectionId,
  arrival: Arrival,
  receipt: Receipt,
): Promise<number | null> {
  if (collection === 'projects') return receiveProjects(arrival, receipt);
  // Nothing is awaited between this check and the write, so no other code can run in between.
  if (!receipt.isCurrent()) return null;
  const { rows, newTexts } = writeRecords(arrival, new Map(), receipt.alongside);
  if (collection === 'workflows') pauseWithoutWorkflow();
  if (collection === 'knowledge') {
    reconcileIndexStateForProfile();
    // A document removed together with its texts is still among these ids, which were gathered
    // before the deletion.
    for (const id of newTexts) if (knowledgeRepo.getDocument(id)) startIndexing(id);
  }
  return rows;
}

async function receiveProjects(arrival: Arrival, receipt: Receipt): Promise<number | null> {
  const { files, tables } = arrival;
  const projects = tables.find(({ name }) => name === 'projects');
  // A row counts for its `project_id`, or else for its own id: one with id 's1' and project_id
  // 'p1' adds 'p1'.
  const touched = new Set([
    ...projectsOf(files),
    ...(projects?.removed ?? []),
    ...(projects?.rows ?? []).map(({ id }) => id),
    ...tables.flatMap(({ rows }) => rows.map((row) => String(row['project_id'] ?? row.id))),
  ]);
  for (const id of projectsOf(files)) requireFolder(id);
  const inTheWay = await arrivingFiles.changedMeanwhile(files);
  if (inTheWay) {
    // What somebody wrote beside Orvane becomes a record first, and so a change that is not lost.
    const known = await syncFromDisk(inTheWay.projectId);
    if (known || inTheWay.before !== null) return null;
    throw new Error(
      `"${inTheWay.fileName}" is in the way of a specification from another computer. Rename or move this file.`,
    );
  }
  // Sorted, so that two calls sharing projects ask for their turns in the same order and don't
  // wait for each other.
  return inProjectTurns([...touched].sort(), async () => {
    const folders = new Map<string, string>();
    try {
      for (const { id, name } of projects?.rows ?? []) {
        if (projectRepo.get(id)) continue;
        const folder = uniqueWorkspaceRoot(String(name));
        await prepareProjectFolder(folder, { adoptExisting: false });
        folders.set(id, folder);
      }
      // Waiting for the turns and preparing folders left time for changes, so the earlier check no
      // longer holds.
      const isFree = !(await arrivingFiles.changedMeanwhile(files));
      if (isFree && receipt.isCurrent() && ![...touched].some(isRunning)) {
        const { rows } = writeRecords(arrival, folders, () => {
          arrivingFiles.remember(files);
          receipt.alongside();
        });
        // The stored records name these folders now, so the cleanup below must not remove them,
        // even if writing the files fails.
        folders.clear();
        await arrivingFiles.write();
        return rows;
      }
      return null;
    } finally {
      // Those that no record names.
      for (const folder of folders.values()) await removeFolder(folder);
    }
  });
}

function requireFolder(projectId: string): void {
  const project = projectRepo.get(projectId);
  // A project without a record passes, since its folder is only made later.
  if (!project || existsSync(project.workspaceRoot)) return;
  throw folderAway(project.name, project.workspaceRoot);
}
