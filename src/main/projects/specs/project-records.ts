/*
 * Creates, changes, removes, opens and describes projects, keeping their database records and
 * their folders in step. Creation takes turns over all folders, while removal takes the turn of
 * its project, and updates go through changeProject. Folder checks that have to wait come before
 * the record is written, and what may have changed meanwhile is checked again at the write. States
 * are worked out on reading, from the listed specs, the project record and the pending agent
 * requests.
 */
import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';

import { IPC_EVENTS } from '#shared/channels';
import type { ProjectFolderInspection } from '#shared/projects/project-folder';
import {
  type ProjectOverview,
  type ProjectState,
  deriveProjectState,
} from '#shared/projects/project-state';
import type { Project, ProjectSpec } from '#shared/records/project';
import type { Task } from '#shared/records/task';

import { desktop } from '../../../desktop/desktop';
import { agentRequestService } from '../../agents/requests/agent-request-service';
import { recordAudit } from '../../audit/audit';
import { eventBus } from '../../core/event-bus';
import { createLogger } from '../../core/logger';
import { createTurns } from '../../core/turns';
import { type NewProject, type ProjectPatch, projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { taskRepo } from '../../database/repos/task-repo';
import { noticeChanges } from '../../records/workspace-verification';
import { openProjectCode } from '../../task-commands/project-code';
import { removeTask } from '../../task-commands/remove-task';
import { projectBuild } from '../build/project-build';
import { isRunning } from '../build-registry';
import { projectIntakeCompilerService } from '../planning/project-intake-compiler-service';
import { SPECS_DIR } from '../texts/spec-files';
import { changeProject } from './change-project';
import { invalidateAll, REBUILD } from './invalidation';
import {
  inspectProjectFolder,
  missingFolder,
  prepareProjectFolder,
  refuseMissing,
  refuseOwned,
  removeFolder,
  wholePath,
} from './project-folder';
import { inProjectTurn } from './project-turns';
import { specDocuments } from './spec-documents';
import { publishProject } from './spec-status';

const log = createLogger('projects');

/** Two projects that are made at once get no folder together. */
const inFolderTurn = createTurns();
/**
 * One key for all folders makes every creation wait for the one before it, whatever path it asks
 * for.
 */
const FOLDERS = 'folders';

export const projectRecords = {
  /** Those that are no part of another one. */
  list: (): Project[] => projectRepo.list({ parentProjectId: null }),
  get: (id: string): Project | null => projectRepo.get(id),

  // Prepares the folder first and stores the record second, so a refused folder leaves no record.
  // The event and the audit entry follow only once the record exists.
  create: ({
    adoptExisting = false,
    ...project
  }: Omit<NewProject, 'parentProjectId' | 'projectOrder'> & {
    readonly adoptExisting?: boolean | undefined;
  }): Promise<Project> =>
    inFolderTurn(FOLDERS, async () => {
      // The whole path is what gets stored, so later calls do not depend on the current directory.
      const workspaceRoot = wholePath(project.workspaceRoot);
      const { createdRoot } = await prepareProjectFolder(workspaceRoot, { adoptExisting });
      let created: Project;
      try {
        created = projectRepo.create({ ...project, workspaceRoot });
      } catch (error) {
        // Only a folder made by this call is taken away again. An adopted one holds files of its
        // user and has to stay.
        if (createdRoot) await removeFolder(workspaceRoot);
        throw error;
      }
      publishProject(created);
      const { id, name } = created;
      recordAudit({
        action: 'Project Created',
        newValue: { id, name, workspaceRoot, adopted: !createdRoot },
      });
      return created;
    }),

  /** Answers null when there is no such project. What every build is told has it built again. */
  async update(id: string, { workspaceRoot: folder, ...rest }: ProjectPatch) {
    if (!projectRepo.get(id)) return null;
    // Refuses early, before any folder is looked at. The same check runs again below, because a
    // build may start while the folder check is awaited.
    refuseWhileBuilding(id);
    // Without a folder in the patch the key is left out altogether, so the stored one is not
    // overwritten.
    const patch: ProjectPatch = { ...rest, ...(folder && { workspaceRoot: wholePath(folder) }) };
    if (patch.workspaceRoot) await refuseOtherFolder(id, patch.workspaceRoot);
    return changeProject(id, () => {
      // Read again, as the project may have been removed during the wait. This copy also serves as
      // the old side of the comparison after the update.
      const before = projectRepo.get(id);
      if (!before) return null;
      refuseWhileBuilding(id);
      // A patch that repeats the current status passes; only a different one is refused.
      if (patch.status && patch.status !== before.status) {
        throw new Error(
          'Project status is managed automatically from spec execution and cannot be edited directly.',
        );
      }
      // Parent and status are dropped here, so this way of updating can never write them.
      const { parentProjectId: _parent, status: _status, ...changes } = patch;
      projectRepo.update(id, changes);
      const reason = changedGuidance(before, changes);
      if (reason) invalidateAll(id, reason);
      // Read once more, so that the caller also gets what the invalidation changed.
      return projectRepo.get(id);
    });
  },

  /** The folder stays, unless it is to go to the trash. */
  async remove(
    id: string,
    { trashFolder = false }: { readonly trashFolder?: boolean | undefined },
  ): Promise<{ trashed: boolean }> {
    // Everything that touches the records happens within the turn of the project, so removal does
    // not cut into a change under way. The copy found is handed out, since the event and the audit
    // entry need it after the record is gone.
    const project = await inProjectTurn(id, async () => {
      const found = projectRepo.get(id);
      if (!found) return null;
      if (isRunning(id)) throw new Error('Pause the build before deleting this project.');
      // The build, the intake and the tasks are cleared while the project still exists; its record
      // goes last.
      projectBuild.cancel(id);
      projectIntakeCompilerService.remove(id);
      const own = taskRepo.listBySource('project').filter(({ projectId }) => projectId === id);
      for (const task of own) removeTask(task.id);
      projectRepo.remove(id);
      return found;
    });
    if (!project) return { trashed: false };
    // The status "removed" is set only on the copy that is sent.
    eventBus.publish(IPC_EVENTS.projectUpdated, { ...project, status: 'removed' });
    const { name, workspaceRoot } = project;
    // Three outcomes are kept apart: undefined when no move was tried, null when it worked, and a
    // text with the cause when it failed. Only null counts as trashed.
    const failure =
      trashFolder && existsSync(workspaceRoot)
        ? await desktop()
            .system.moveToTrash(workspaceRoot)
            .then(
              () => null,
              (error: unknown) => (error instanceof Error ? error.message : String(error)),
            )
        : undefined;
    const trashed = failure === null;
    recordAudit({ action: 'Project Deleted', newValue: { id, name, folderTrashed: trashed } });
    // Thrown only after the event and the audit entry, because the deletion itself has succeeded
    // and is not undone.
    if (typeof failure === 'string') {
      throw new Error(
        `The project is deleted, but its folder "${workspaceRoot}" could not be moved to the trash: ${failure}`,
      );
    }
    return { trashed };
  },

  async state(id: string): Promise<ProjectOverview | null> {
    const found = await readState(id);
    if (!found) return null;
    const { project, specs, state } = found;
    return { ...state, specs, folderMissing: !existsSync(project.workspaceRoot) };
  },

  /** By the id of the project, without their specs; those that are gone are left out. */
  async states(
    ids: readonly string[] = projectRecords.list().map(({ id }) => id),
  ): Promise<Record<string, ProjectState>> {
    const states: Record<string, ProjectState> = {};
    for (const id of ids) {
      // A project can be removed while the ones before it are read, so a missing one is skipped.
      const found = await readState(id);
      if (found) states[id] = found.state;
    }
    return states;
  },

  /**
   * The task that the workspace window opens. A new project may have lost its empty folder. That of
   * known specs is not made anew: empty, it would say that they were deleted.
   */
  async openIde(id: string): Promise<Task> {
    const { workspaceRoot, name } = existing(id);
    // Noted before the folder is prepared: one that exists may hold files and is adopted, while a
    // missing one is made new.
    const isMissing = !existsSync(workspaceRoot);
    // Asks the records and not the disk, so specs still count when their folder is gone.
    const has = (kind: ProjectSpec['kind']) => projectSpecRepo.listByProject(id, kind).length > 0;
    if (has('spec') || has('skill')) refuseMissing(workspaceRoot);
    // This also covers a project that has only skills and lacks its specs folder. With known specs
    // nothing is prepared, even if that folder is missing.
    if (!has('spec') && !existsSync(join(workspaceRoot, SPECS_DIR))) {
      await prepareProjectFolder(workspaceRoot, { adoptExisting: !isMissing, forProjectId: id });
    }
    // Not awaited, so the window need not wait for the comparison. The catch keeps a failure from
    // becoming an unhandled rejection.
    noticeChanges(id).catch((error: unknown) =>
      log.warn('A project could not be compared with its verdict', { projectId: id, error }),
    );
    return openProjectCode(workspaceRoot, { projectId: id, name });
  },

  async revealFolder(id: string): Promise<{ path: string }> {
    const { workspaceRoot: path } = existing(id);
    if (!existsSync(path)) throw new Error(missingFolder(path));
    await desktop().system.revealFile(path);
    return { path };
  },

  inspectFolder: (path: string): Promise<ProjectFolderInspection> => inspectProjectFolder(path),
};

function existing(id: string): Project {
  const project = projectRepo.get(id);
  if (!project) throw new Error('This project no longer exists.');
  return project;
}

function refuseWhileBuilding(id: string): void {
  if (isRunning(id))
    throw new Error('Stop the project build before changing project configuration.');
}

/** Only a project without any file can have another folder. */
async function refuseOtherFolder(id: string, wanted: string): Promise<void> {
  const current = existing(id).workspaceRoot;
  // Resolving evens out spellings: "/shop/" and "/shop/a/.." both equal "/shop" and count as no
  // change.
  if (resolve(wanted) === resolve(current)) return;
  const specs = await specDocuments.list(id);
  const skills = await specDocuments.list(id, 'skill');
  // A folder that is missing or cannot be read counts as empty. Otherwise any entry blocks the
  // change, including the specs folder that creation makes.
  const entries = await readdir(current).catch((): string[] => []);
  if (specs.length + skills.length + entries.length > 0) {
    throw new Error(
      'Workspace Root cannot be changed after project files exist. Create a new project or move the complete workspace externally, then update it before adding specs.',
    );
  }
  refuseOwned(await inspectProjectFolder(wanted, id));
}

/** Why all specs have to be built again, if they have to. */
function changedGuidance(before: Project, { description, aiRules }: ProjectPatch): string | null {
  // Null equals an empty text, and runs of white space count as one space, so "Sells  shoes"
  // equals "Sells shoes". If the description and the rules both change, the description gives the
  // reason.
  const plain = (text: string | null) => (text ?? '').trim().replace(/\s+/g, ' ');
  if (description !== undefined && plain(description) !== plain(before.description)) {
    return REBUILD.description;
  }
  // Compares the lists as text, so their order counts: ["a","b"] and ["b","a"] differ. An empty
  // list is a change too, whereas rules left out of the patch are not.
  const areRulesNew = aiRules && JSON.stringify(aiRules) !== JSON.stringify(before.aiRules);
  return areRulesNew ? REBUILD.rules : null;
}

/**
 * Lists the specs before it reads the project, so a removal or a new status during that wait is
 * seen. Requests count if their scope is the project or one of its listed specs.
 */
async function readState(id: string) {
  const specs = await specDocuments.list(id);
  const project = projectRepo.get(id);
  if (!project) return null;
  const scopes = new Set([id, ...specs.map((spec) => spec.id)]);
  const pendingRequests = agentRequestService
    .pending()
    .filter(({ scopeId }) => scopes.has(scopeId)).length;
  return { project, specs, state: deriveProjectState(project, specs, { pendingRequests }) };
}
