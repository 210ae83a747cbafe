import { relative, sep } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';

import type {
  CheckpointDirection,
  CheckpointRestoreResult,
} from '#shared/projects/checkpoint-direction';
import type { ManifestEntry } from '#shared/worker-calls/scan';

import { createLogger } from '../../core/logger';
import { safeParse } from '../../database/client';
import { PathSecurityError, resolveInWorkspace } from '../../security/path-guard';
import {
  lockOwner,
  WorkspaceLockedError,
  workspaceLockService,
} from '../../tasks/workspace-lock-service';
import { identityOf } from './agent-identity';
import { checkpointObjectStore } from './checkpoint-object-store';
import { type CheckpointRow, checkpointRows } from './checkpoint-rows';
import { readCheckpoint } from './read-checkpoint';
import { restoreFiles } from './restore-files';
import { assessResume, compareWithFolder } from './resume-assessment';
import type {
  CheckpointResumeAssessment,
  CompletedAction,
  NewAttempt,
  SpecCheckpoint,
} from './spec-checkpoint';

const log = createLogger('spec-checkpoints');

const MAX_ACTION_IDS = 2000;
const MAX_TOUCHED_PATHS = 5000;
const MAX_ACTION_SUMMARY = 1000;
const MAX_PAUSE_SUMMARY = 2000;

const RECOVERED =
  'Orvane recovered this specification after the desktop process stopped. All checkpointed files remain in place.';

const HASHED = /\d+:[0-9a-f]{64}(?=")/g;

/**
 * What attempts to build a spec have written, so that the next one goes on from there. Whoever pauses
 * an attempt marks it resumable; one that is still active when the next begins has failed.
 */
export const specCheckpointService = {
  /**
   * Opens an attempt, unless the folder, the agent or the spec no longer fit the checkpoint that it
   * would go on from. It fails when the folder cannot be read.
   */
  async beginAttempt(attempt: NewAttempt): Promise<CheckpointResumeAssessment> {
    const { projectId, specId, workspaceRoot, guidanceFingerprint, verificationState } = attempt;
    const manifestJson = await checkpointObjectStore.readManifest(workspaceRoot);
    const row = checkpointRows.latest(specId);
    const saved = row ? readCheckpoint(row) : null;
    const assessment = assessResume(saved, attempt, parseManifest(manifestJson));
    const isBlocked = ['diverged', 'corrupt'].includes(assessment.decision);
    const isRestart = isBlocked && attempt.resolution === 'restart_from_current';
    if (isBlocked && !isRestart) {
      if (row && assessment.decision === 'diverged') {
        checkpointRows.write(row, { status: 'diverged' });
      }
      return { ...assessment, checkpoint: specCheckpointService.latest(specId) };
    }

    const goesOn = ['continue', 'reconciled'].includes(assessment.decision);
    const opened = checkpointRows.open(
      {
        projectId,
        specId,
        provider: attempt.provider,
        model: attempt.model,
        protocol: attempt.protocol,
        continuationJson: continuation(
          goesOn
            ? 'Continuing from verified durable workspace changes.'
            : 'Fresh specification attempt.',
        ),
        // An attempt that begins anew may have to do the same once more.
        completedActionIdsJson: JSON.stringify(goesOn ? saved?.completedActionIds : []),
        touchedPathsJson: JSON.stringify(goesOn ? saved?.touchedPaths : []),
        manifestJson,
        verificationState,
        identityJson: JSON.stringify(identityOf(attempt)),
        guidanceFingerprint,
      },
      row,
    );
    return {
      ...assessment,
      decision: isRestart ? 'restarted' : assessment.decision,
      checkpoint: readCheckpoint(opened),
      attemptId: opened.attemptId,
    };
  },

  /**
   * Notes a change down and keeps the files of the attempt. False when the spec has no active attempt
   * any more; it fails when the change could not be noted.
   */
  async recordAction(done: CompletedAction): Promise<boolean> {
    const { specId, workspaceRoot, actionId, action, openEndedMutation } = done;
    const paths = done.paths.map((path) => pathBelow(workspaceRoot, path)).filter(Boolean);
    for (;;) {
      const row = activeRow(specId);
      if (!row) return false;
      const completedActionIds = safeParse<string[]>(row.completedActionIdsJson, []);
      const touchedPaths = safeParse<string[]>(row.touchedPathsJson, []);
      const touched = [...new Set([...touchedPaths, ...paths])];
      const manifestJson = await checkpointObjectStore.readManifest(
        workspaceRoot,
        touched,
        openEndedMutation ? undefined : { manifest: row.manifestJson, changed: paths },
      );
      const isWritten = checkpointRows.write(row, {
        sequence: row.sequence + 1,
        continuationJson: continuation(
          done.summary.slice(0, MAX_ACTION_SUMMARY),
          `Continue ${action} from the current workspace; do not repeat completed action ${actionId}.`,
        ),
        completedActionIdsJson: JSON.stringify(
          [...new Set([...completedActionIds, actionId])].slice(-MAX_ACTION_IDS),
        ),
        touchedPathsJson: JSON.stringify(touched.slice(-MAX_TOUCHED_PATHS)),
        manifestJson,
        verificationState: done.verificationState,
      });
      if (isWritten) return true;
    }
  },

  /**
   * Lets the next attempt go on from here. What stands in the folder now is what the attempt has left,
   * also of a change that was broken off. Answers the latest checkpoint, whatever its state.
   */
  async markResumable(
    { specId, workspaceRoot }: Pick<CompletedAction, 'specId' | 'workspaceRoot'>,
    summary: string,
    verificationState: string,
  ): Promise<SpecCheckpoint | null> {
    let row = activeRow(specId);
    while (row) {
      const touched = safeParse<string[]>(row.touchedPathsJson, []);
      const manifestJson = await checkpointObjectStore
        .readManifest(workspaceRoot, touched)
        .catch((error: unknown) => {
          log.warn('A checkpoint keeps an older look at the folder', { specId, error });
        });
      if (
        checkpointRows.write(row, {
          ...pause(summary),
          ...(manifestJson && { manifestJson }),
          verificationState,
        })
      ) {
        break;
      }
      row = activeRow(specId);
    }
    return specCheckpointService.latest(specId);
  },

  /** Does the same for an attempt that ended with the process. */
  recover(specId: string): SpecCheckpoint | null {
    const row = activeRow(specId);
    // What has changed in the folder since then is the work of others.
    if (row) checkpointRows.write(row, pause(RECOVERED));
    return specCheckpointService.latest(specId);
  },

  /** Says where an active attempt stands. */
  verification(specId: string, verificationState: string): void {
    const row = activeRow(specId);
    if (row) checkpointRows.write(row, { verificationState });
  },

  complete(specId: string, verificationState: string): void {
    const row = activeRow(specId);
    if (row) checkpointRows.write(row, { status: 'completed', verificationState });
  },

  latest(specId: string): SpecCheckpoint | null {
    const row = checkpointRows.latest(specId);
    return row ? readCheckpoint(row) : null;
  },

  /** What a paused spec waits for, as the folder is now. Null when there is nothing to go on from. */
  async direction(specId: string, workspaceRoot: string): Promise<CheckpointDirection | null> {
    const manifestJson = await checkpointObjectStore.readManifest(workspaceRoot);
    const saved = specCheckpointService.latest(specId);
    if (!saved || ['completed', 'superseded'].includes(saved.status)) return null;
    const facts = { specId, changedIdentity: [], savedAt: saved.updatedAt };
    if (saved.status === 'corrupt') return { ...facts, cause: 'corrupt', ...NO_PATHS };

    const { conflictingPaths, missingPaths, safeUserPaths } = compareWithFolder(
      saved,
      workspaceRoot,
      parseManifest(manifestJson),
    );
    const restorable = await checkpointObjectStore.restorable(
      saved.manifest.filter(({ path }) => conflictingPaths.includes(path)),
    );
    return {
      ...facts,
      cause: conflictingPaths.length > 0 ? 'workspace_conflict' : 'agent_changed',
      conflictingPaths: conflictingPaths.filter((path) => !missingPaths.includes(path)),
      missingPaths,
      safeUserPaths,
      restorablePaths: conflictingPaths.filter((path) => restorable.has(path)),
      unrestorablePaths: conflictingPaths.filter((path) => !restorable.has(path)),
    };
  },

  /**
   * Puts the files back that the latest attempt has written. The user has asked for it. It fails
   * while something else works in the folder.
   */
  async restore(specId: string, workspaceRoot: string): Promise<CheckpointRestoreResult> {
    const saved = specCheckpointService.latest(specId);
    if (!saved) return { restored: [], unavailable: [] };
    const unlock = lock(workspaceRoot, saved.projectId);
    try {
      const current = parseManifest(await checkpointObjectStore.readManifest(workspaceRoot));
      const now = new Map(current.map(({ path, fingerprint }) => [path, fingerprint]));
      const touched = new Set(saved.touchedPaths);
      const changed = saved.manifest.filter(
        ({ path, fingerprint }) => touched.has(path) && now.get(path) !== fingerprint,
      );
      return await restoreFiles(workspaceRoot, changed);
    } finally {
      unlock();
    }
  },

  /** Frees the space of files that no checkpoint can bring back any more. */
  async releaseUnused(): Promise<void> {
    const startedAt = Date.now();
    const live = new Set<string>();
    for (const id of checkpointRows.liveIds()) {
      for (const [fingerprint] of checkpointRows.manifestOf(id).matchAll(HASHED)) {
        live.add(fingerprint);
      }
      // Each can be long, and the windows are opening.
      await nextTurn();
    }
    await checkpointObjectStore.sweep([...live], startedAt);
  },
};

const pause = (summary: string) =>
  ({
    status: 'resumable',
    continuationJson: continuation(
      summary.slice(0, MAX_PAUSE_SUMMARY),
      'Resume from the existing files and complete independent verification.',
    ),
  }) as const;

const continuation = (summary: string, ...remainingPlan: string[]): string =>
  JSON.stringify({ summary, remainingPlan });

const NO_PATHS = {
  conflictingPaths: [],
  missingPaths: [],
  safeUserPaths: [],
  restorablePaths: [],
  unrestorablePaths: [],
};

const parseManifest = (json: string): ManifestEntry[] => safeParse<ManifestEntry[]>(json, []);

function activeRow(specId: string): CheckpointRow | undefined {
  const row = checkpointRows.latest(specId);
  return row?.status === 'active' ? row : undefined;
}

function lock(root: string, projectId: string): () => void {
  try {
    return workspaceLockService.acquire(root, lockOwner.project(projectId));
  } catch (error) {
    if (!(error instanceof WorkspaceLockedError)) throw error;
    throw new Error(
      'Something else is working in the project folder. Let it finish or stop it, then restore the files.',
      { cause: error },
    );
  }
}

/** As the scan of the folder writes it. Empty for the folder itself and for what lies elsewhere. */
function pathBelow(root: string, path: string): string {
  try {
    return relative(root, resolveInWorkspace(root, path)).split(sep).join('/');
  } catch (error) {
    if (error instanceof PathSecurityError) return '';
    throw error;
  }
}
