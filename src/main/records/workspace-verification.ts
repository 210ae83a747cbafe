import { hash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';

import { IPC_EVENTS } from '#shared/channels';
import type { Project } from '#shared/records/project';

import { eventBus } from '../core/event-bus';
import { now } from '../database/client';
import { projectRepo } from '../database/repos/project-repo';
import { folderReader } from '../workers/folder-reader';

/** Another text for each state of the files that were made in a folder. */
export async function workspaceFingerprint(workspaceRoot: string): Promise<string> {
  const state = await folderReader(workspaceRoot).call('outputState', { root: workspaceRoot });
  return hash('sha1', JSON.stringify([...state]));
}

/** What a verified project's folder holds, or null when there is nothing to keep current. */
export async function verifiedWorkspaceSnapshot(workspaceRoot: string): Promise<string | null> {
  return verifiedProjectsIn(workspaceRoot).length > 0 && existsSync(workspaceRoot)
    ? workspaceFingerprint(workspaceRoot)
    : null;
}

/** Takes the project's verification back when its folder differs from the snapshot. */
export async function markWorkspaceChangedSince(
  workspaceRoot: string,
  snapshot: string | null,
): Promise<void> {
  // A folder that is away says nothing about its files.
  if (snapshot === null || !existsSync(workspaceRoot)) return;
  if ((await workspaceFingerprint(workspaceRoot)) !== snapshot) markWorkspaceChanged(workspaceRoot);
}

/** The same for what the folder held when the project was checked, whoever changed it. */
export async function noticeChanges(projectId: string): Promise<void> {
  const { workspaceRoot, verification } = projectRepo.get(projectId) ?? {};
  if (!workspaceRoot || !verification?.fingerprint || verification.changedAt) return;
  await markWorkspaceChangedSince(workspaceRoot, verification.fingerprint);
}

/** A build brings a verdict of its own: its project is left alone. */
export function markWorkspaceChanged(workspaceRoot: string): void {
  for (const { id, status, verification } of verifiedProjectsIn(workspaceRoot)) {
    if (!verification || status === 'running' || status === 'queued') continue;
    const project = projectRepo.update(id, { verification: { ...verification, changedAt: now() } });
    if (project) eventBus.publish(IPC_EVENTS.projectUpdated, project);
  }
}

function verifiedProjectsIn(workspaceRoot: string): Project[] {
  const folder = resolve(workspaceRoot);
  return projectRepo
    .list()
    .filter(
      (project) =>
        project.verification &&
        !project.verification.changedAt &&
        resolve(project.workspaceRoot) === folder,
    );
}
