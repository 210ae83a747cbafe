import { statSync } from 'node:fs';
import { join } from 'node:path';

import type { ManifestEntry } from '#shared/worker-calls/scan';

import { identityChanges, identityOf } from './agent-identity';
import { checkpointRows, type WorkSince } from './checkpoint-rows';
import { compareFolder, type FolderComparison } from './compare-folder';
import type { CheckpointResumeAssessment, NewAttempt, SpecCheckpoint } from './spec-checkpoint';

type Assessment = Omit<CheckpointResumeAssessment, 'checkpoint' | 'attemptId'>;

/** Some disks know the time of a file only so far, and always as a bit too early. */
const FILE_TIME_STEP_MS = 2000;

const NOTHING_CHANGED = {
  changedIdentity: [],
  changedPaths: [],
  conflictingPaths: [],
  safeUserPaths: [],
};

/** Whether an attempt can go on from the spec's latest checkpoint, given what the folder holds. */
export function assessResume(
  saved: SpecCheckpoint | null,
  attempt: NewAttempt,
  current: readonly ManifestEntry[],
): Assessment {
  switch (saved?.status) {
    case undefined:
    case 'completed':
    case 'superseded':
      return { decision: 'none', ...NOTHING_CHANGED };
    case 'corrupt':
      return { decision: 'corrupt', ...NOTHING_CHANGED };
    case 'active':
      // Whatever pauses an attempt says so. This one has failed, and the next does it better.
      return { decision: 'restarted', ...NOTHING_CHANGED };
    case 'resumable':
    case 'diverged':
      return assessOpen(saved, attempt, current);
  }
}

function assessOpen(
  saved: SpecCheckpoint,
  attempt: NewAttempt,
  current: readonly ManifestEntry[],
): Assessment {
  const changedIdentity = identityChanges(saved.provenance, identityOf(attempt));
  const hasNewGuidance = saved.guidanceFingerprint !== attempt.guidanceFingerprint;
  if (hasNewGuidance || changedIdentity.length > 0) {
    return {
      decision: 'diverged',
      cause: hasNewGuidance ? 'guidance_changed' : 'agent_changed',
      changedIdentity,
      // Nothing of these has moved: they are what is at stake.
      changedPaths: saved.touchedPaths,
      conflictingPaths: saved.touchedPaths,
      safeUserPaths: [],
    };
  }
  const comparison = compareWithFolder(saved, attempt.workspaceRoot, current);
  return { decision: decide(comparison), changedIdentity, ...comparison };
}

const decide = ({ conflictingPaths, safeUserPaths }: FolderComparison) =>
  conflictingPaths.length > 0 ? 'diverged' : safeUserPaths.length > 0 ? 'reconciled' : 'continue';

/** What other specs have made of shared files since then is no conflict. */
export function compareWithFolder(
  saved: SpecCheckpoint,
  root: string,
  current: readonly ManifestEntry[],
): FolderComparison {
  let since: WorkSince | null | undefined;
  return compareFolder(saved, current, (path, fingerprint) => {
    if (since === undefined) since = checkpointRows.workSince(saved);
    if (!since || since.files.get(path) !== fingerprint) return false;
    // That work began with the folder as it was, changes of the user included.
    const time = statSync(join(root, path), { throwIfNoEntry: false })?.mtimeMs;
    return time === undefined || time > since.began - FILE_TIME_STEP_MS;
  });
}
