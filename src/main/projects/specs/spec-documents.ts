/*
 * Keeps the Markdown documents of a project and their records in step. Changes to one project take
 * turns, and each looks up its records when its turn comes and refuses to go on during a build.
 * Creating, saving, writing and removing touch the file first, and orUndo takes that back when the
 * records cannot follow; a reorder of specs leaves this to renumberSpecFiles. After a change of
 * requirements or order, the specs from that place on are marked to be built again.
 */
import { existsSync } from 'node:fs';
import { mkdir, readFile, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import type {
  CheckpointDirection,
  CheckpointRestoreResult,
} from '#shared/projects/checkpoint-direction';
import type { Project, ProjectSpec } from '#shared/records/project';

import { desktop } from '../../../desktop/desktop';
import { recordAudit } from '../../audit/audit';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { isFolderConflict } from '../checkpoints/describe-divergence';
import { specCheckpointService } from '../checkpoints/spec-checkpoint-service';
import { changeProject } from './change-project';
import { freeFileName } from './free-file-name';
import {
  assertProjectNotBuilding,
  invalidateAll,
  invalidateSpecsFrom,
  REBUILD,
  reopenProject,
  resetSpecsForSkillChange,
} from './invalidation';
import { projectDependencyGraphService } from './project-dependency-graph-service';
import { removeSpecMemoryEntries } from './project-memory';
import { refuseMissing, refuseMissingSpecs } from './project-folder';
import { readDocument, specPath } from './project-texts';
import { inProjectTurn } from './project-turns';
import { reconcileProjectStatus } from './reconcile-status';
import { renumberSpecFiles } from './renumber-spec-files';
import { publishSpec, storeProjectStatus, storeSpecStatus } from './spec-status';
import { syncFromDisk } from './spec-sync';
import { specTemplate } from './spec-templates';

type Kind = ProjectSpec['kind'];

/** The specs and skills of projects: Markdown files, each with a record of its builds. */
export const specDocuments = {
  syncFromDisk,
  invalidateAll,

  /** In the order of building, as the files are now. */
  async list(projectId: string, kind: Kind = 'spec'): Promise<ProjectSpec[]> {
    // Only specs are synced first; skills are listed from their records as they stand.
    if (kind === 'spec') await syncFromDisk(projectId);
    return projectSpecRepo.listByProject(projectId, kind);
  },

  /** The number of specs by project. */
  counts: projectSpecRepo.countsByProject,

  create: (projectId: string, name: string, kind: Kind = 'spec'): Promise<ProjectSpec> =>
    inProjectTurn(projectId, async () => {
      const project = editable(projectId);
      // Chosen within the turn, so that two creations with the same name cannot settle on the same
      // file.
      const { fileName, title } = await freeFileName(project, name, kind);
      await writeDocument(project, fileName, specTemplate(title, kind));
      const spec = await orUndo(
        () =>
          changeProject(projectId, () => {
            // Asked a second time, because a build may have begun during the awaits above.
            // Throwing here lets orUndo delete the new file.
            editable(projectId);
            const specOrder = projectSpecRepo.nextOrder(projectId, kind);
            const created = projectSpecRepo.create({ projectId, fileName, title, specOrder, kind });
            if (kind === 'spec') reopenProject(projectId);
            resetSpecsForSkillChange(created);
            return created;
          }),
        () => rm(specPath(project, fileName), { force: true }),
      );
      // Recorded only when file and record both stand; a creation that was undone leaves no entry.
      recordAudit({ action: 'Project Spec Created', newValue: { projectId, fileName, kind } });
      return spec;
    }),

  /** Gives a document another title, and its file a name that fits. The text stays. */
  rename: (specId: string, newName: string): Promise<ProjectSpec> => save(specId, newName),

  updateDocument: (specId: string, title: string, content: string): Promise<ProjectSpec> =>
    save(specId, title, content),

  /** The file goes to the trash. */
  remove: (specId: string): Promise<void> =>
    onSpec(specId, async (spec, project) => {
      const { fileName, projectId, title, kind, specOrder } = spec;
      // The text is kept because undoing writes it anew instead of fetching it from the trash.
      // Null means that there was no file, so nothing is trashed and nothing put back.
      const before = await readDocument(project, fileName);
      if (before !== null) await desktop().system.moveToTrash(specPath(project, fileName));
      await orUndo(
        () =>
          changeProject(projectId, () => {
            editable(projectId);
            projectSpecRepo.remove(specId);
            // A skill ends here; the steps below are for specs alone.
            if (kind === 'skill') return resetSpecsForSkillChange(spec);
            removeSpecMemoryEntries(projectId, [title]);
            // The record is gone already, so counting from its old place reaches just the specs
            // behind it. Without b at place 1, c at place 2 is built again and a at place 0 is
            // not.
            invalidateSpecsFrom(projectId, specOrder, REBUILD.removal);
            reopenProject(projectId);
            // Comes last, as it judges the project by the specs that remain.
            reconcileProjectStatus(projectId);
          }),
        async () => before !== null && writeDocument(project, fileName, before),
      );
      recordAudit({ action: 'Project Spec Removed', newValue: { specId } });
    }),

  /**
   * Takes all documents of one kind, in their new order. That of a whole new plan need not fit what was
   * guessed from the old order.
   */
  reorder: (
    projectId: string,
    orderedIds: readonly string[],
    { isNewPlan = false }: { readonly isNewPlan?: boolean } = {},
  ): Promise<void> =>
    inProjectTurn(projectId, async () => {
      const project = editable(projectId);
      if (orderedIds.length === 0) return;
      const kind = orderedKind(projectId, orderedIds);
      if (kind === 'spec' && !isNewPlan) {
        // Stands before any file is renamed, so an order that is refused here has changed nothing.
        await projectDependencyGraphService.validateOrder(projectId, orderedIds);
      }
      const ordered = inOrder(projectId, kind, orderedIds);
      // renumberSpecFiles calls this while the files have their names in between. If the check
      // throws, the records still hold the old names, and the files go back to them.
      const store = (fileNames: ReadonlyMap<string, string>) =>
        changeProject(projectId, () => {
          editable(projectId);
          storeOrder(projectId, kind, ordered, fileNames);
        });
      // Files of skills keep their names: with an empty map, storeOrder falls back to the name
      // each one has.
      if (kind === 'spec') await renumberSpecFiles(project, ordered, store);
      else store(new Map());
    }),

  /** The text is empty when the file is missing. */
  async readContent(specId: string): Promise<{ content: string }> {
    // Reads without waiting for the project's turn, so the text can be outdated by the time a
    // caller writes. Such a caller passes it on as `replaces`.
    const [{ fileName }, project] = find(specId);
    return { content: (await readDocument(project, fileName)) ?? '' };
  },

  /**
   * Writes the requirements anew: what depends on them is built again. With `replaces`, the text that
   * the new one was made from, nothing is written when somebody has changed that. Answers whether the
   * file holds the new text.
   */
  writeContent: (
    specId: string,
    content: string,
    { replaces }: { readonly replaces?: string } = {},
  ): Promise<boolean> =>
    onSpec(specId, async (spec, project) => {
      const { projectId, fileName, kind, specOrder } = spec;
      const before = await readDocument(project, fileName);
      // Comes before the look at `replaces`: the file already holds the wanted text, so the answer
      // is true and nothing is built again.
      if (before === content) return true;
      // A missing file compares as empty text, just as readContent reports it. An empty `replaces`
      // therefore matches a file that does not exist.
      if (replaces !== undefined && replaces !== (before ?? '')) return false;
      await writeDocument(project, fileName, content);
      await orUndo(
        () => {
          // Reading and writing took time in which a build may have begun. Then this throws and
          // the file gets its old text back.
          assertProjectNotBuilding(projectId);
          if (kind === 'skill') resetSpecsForSkillChange(spec);
          else invalidateSpecsFrom(projectId, specOrder, REBUILD.requirements);
        },
        () => restore(project, fileName, before),
      );
      return true;
    }),

  /**
   * Writes a text that was completed or mended without the user. It changes no requirement, so nothing
   * is built again. `replaces` as above.
   */
  writeAutomaticRepair: (
    specId: string,
    content: string,
    { replaces }: { readonly replaces?: string } = {},
  ): Promise<boolean> =>
    onSpec(specId, async ({ status, fileName }, project) => {
      // Nothing is invalidated here, so a built spec would stay done with a text other than the
      // one it was built from.
      if (status === 'done')
        throw new Error('A built specification is only changed by its author.');
      const before = await readDocument(project, fileName);
      if (replaces !== undefined && replaces !== (before ?? '')) return false;
      await writeDocument(project, fileName, content);
      // The record is as it was; it is published because the file behind it has changed.
      publishSpec(projectSpecRepo.get(specId));
      return true;
    }),

  /** Null when the spec waits for no decision. */
  async checkpointDirection(specId: string): Promise<CheckpointDirection | null> {
    const [{ status }, { workspaceRoot }] = find(specId);
    return status === 'paused' ? specCheckpointService.direction(specId, workspaceRoot) : null;
  },

  /** Puts back the files that the last attempt wrote. The spec stays paused. */
  restoreCheckpoint: (specId: string): Promise<CheckpointRestoreResult> =>
    onSpec(specId, async ({ status, projectId }, { workspaceRoot }) => {
      if (status !== 'paused') {
        throw new Error('Only a paused specification can be restored from its checkpoint.');
      }
      const result = await specCheckpointService.restore(specId, workspaceRoot);
      const { restored, unavailable } = result;
      recordAudit({
        action: 'Spec Checkpoint Restored',
        newValue: {
          projectId,
          specId,
          restored: restored.length,
          unavailable: unavailable.length,
        },
      });
      // Must follow the restore, since it asks whether the files still conflict as they are now.
      await settleConflict(specId);
      return result;
    }),
};

/** Files that fit the checkpoint again need no decision of the user any more. */
async function settleConflict(specId: string): Promise<void> {
  if (!isFolderConflict(find(specId)[0].errorMessage)) return;
  const direction = await specDocuments.checkpointDirection(specId);
  // Looked up again, because the records may have changed while the direction was awaited. A spec
  // that is no longer paused is left as it is.
  const [{ projectId, status }, project] = find(specId);
  if (status !== 'paused' || direction?.cause === 'workspace_conflict') return;
  changeProject(projectId, () => {
    storeSpecStatus(specId, 'paused', null);
    // Moves on only a project that was waiting for a decision; one that stopped for another reason
    // keeps it.
    if (project.statusReason === 'decision') storeProjectStatus(projectId, 'paused', 'checkpoint');
  });
}

function find(specId: string): [ProjectSpec, Project] {
  const spec = projectSpecRepo.get(specId);
  if (!spec) throw new Error(`Spec ${specId} not found`);
  const project = projectRepo.get(spec.projectId);
  if (!project) throw new Error(`Project ${spec.projectId} not found`);
  return [spec, project];
}

/**
 * Has no await, so it can be called again inside changeProject, right before the records are
 * written.
 */
function editable(projectId: string): Project {
  const project = projectRepo.get(projectId);
  if (!project) throw new Error(`Project ${projectId} not found`);
  assertProjectNotBuilding(projectId);
  refuseMissing(project.workspaceRoot);
  return project;
}

/** Changes a document when the changes before it have ended. */
function onSpec<Result>(
  specId: string,
  change: (spec: ProjectSpec, project: Project) => Promise<Result>,
): Promise<Result> {
  // The first lookup only tells whose turn to wait for. The second gets the records as the changes
  // before this one left them, and fails if the spec has been removed meanwhile.
  return inProjectTurn(find(specId)[0].projectId, async () => {
    const [spec, project] = find(specId);
    assertProjectNotBuilding(project.id);
    refuseMissingSpecs(project);
    return change(spec, project);
  });
}

async function writeDocument(project: Project, fileName: string, text: string): Promise<void> {
  const path = specPath(project, fileName);
  await mkdir(dirname(path), { recursive: true });
  await replaceFile(path, text);
  // Reads the file back, so that a write that did not arrive as asked is an error before any
  // record follows it.
  if ((await readFile(path, 'utf8')) !== text) {
    throw new Error(`Filesystem verification failed after writing ${path}`);
  }
}

/**
 * Null means that there was no file before, so going back means deleting the one that was written.
 */
const restore = (project: Project, fileName: string, before: string | null): Promise<void> =>
  before === null
    ? rm(specPath(project, fileName), { force: true })
    : writeDocument(project, fileName, before);

/** Takes the change of a file back when its record cannot follow. The first failure is the one to tell. */
async function orUndo<Result>(
  work: () => Result | Promise<Result>,
  undo: () => Promise<unknown>,
): Promise<Result> {
  try {
    // The await is needed: a promise returned without it would reject outside this try, and
    // nothing would be undone.
    return await work();
  } catch (error) {
    await undo().catch(() => {});
    throw error;
  }
}

const save = (specId: string, name: string, content?: string): Promise<ProjectSpec> =>
  onSpec(specId, async (spec, project) => {
    const { projectId, kind, specOrder } = spec;
    const before = await readDocument(project, spec.fileName);
    const { fileName, title } = await freeFileName(project, name, kind, spec);
    const [from, to] = [specPath(project, spec.fileName), specPath(project, fileName)];
    // Undefined leaves the text alone, as in a plain rename. If the file is missing, a rename
    // writes the template instead. Content that is given wins, even an empty one.
    const text = content ?? (before === null ? specTemplate(title, kind) : undefined);
    const isMoved = from !== to && before !== null;
    return orUndo(
      async () => {
        // Renamed before it is written, so the new text lands under the new name and no file stays
        // behind under the old one.
        if (isMoved) await rename(from, to);
        if (text !== undefined) await writeDocument(project, fileName, text);
        return changeProject(projectId, () => {
          editable(projectId);
          const saved = projectSpecRepo.update(specId, { fileName, title });
          if (!saved) throw new Error(`Spec ${specId} disappeared while it was being saved.`);
          if (kind === 'skill') resetSpecsForSkillChange(spec);
          else {
            // Memory entries are found by title, so those under the old one have to go when the
            // title changes.
            if (title !== spec.title) removeSpecMemoryEntries(projectId, [spec.title]);
            // A new title alone is enough for this: the spec itself and those after it are built
            // again.
            invalidateSpecsFrom(projectId, specOrder, REBUILD.requirements);
          }
          // Read again, because the invalidation above may have changed the record since `saved`
          // was returned.
          return projectSpecRepo.get(specId) ?? saved;
        });
      },
      async () => {
        // The rename itself may be what failed, so the new name is looked for first. The file must
        // be back under its old name before the next line writes the old text there.
        if (isMoved && existsSync(to)) await rename(to, from);
        // If there was no file before, nothing was moved, and `before` is null: the new file is
        // deleted under its new name.
        if (text !== undefined) await restore(project, isMoved ? spec.fileName : fileName, before);
      },
    );
  });

const NAMES: Readonly<Record<Kind, string>> = { spec: 'Spec', skill: 'Skill' };

/** The kind that all of the documents have. */
function orderedKind(projectId: string, orderedIds: readonly string[]): Kind {
  const documents = orderedIds.map((id) => projectSpecRepo.get(id));
  const kinds = new Set(documents.map((document) => document?.kind));
  // An unknown id has no project and is refused here as well. For the check of kinds below, every
  // document is therefore known.
  if (documents.some((document) => document?.projectId !== projectId)) {
    throw new Error('Spec reorder contains a file from another project. Refresh and try again.');
  }
  const [kind] = kinds;
  if (kinds.size > 1 || !kind) {
    throw new Error('Specs and skills cannot be mixed in one reorder operation.');
  }
  return kind;
}

function inOrder(projectId: string, kind: Kind, orderedIds: readonly string[]): ProjectSpec[] {
  const documents = new Map(
    projectSpecRepo.listByProject(projectId, kind).map((document) => [document.id, document]),
  );
  // Repeated and unknown ids both drop out, so the lengths betray them. With documents a, b and c,
  // the order a, a, b leaves 2 of 3 ids; the order a, b has the right length but misses one of the
  // 3 documents.
  const ordered = [...new Set(orderedIds)].flatMap((id) => documents.get(id) ?? []);
  if (ordered.length !== orderedIds.length || ordered.length !== documents.size) {
    throw new Error(
      `${NAMES[kind]} reorder must include every project file exactly once. Refresh and try again.`,
    );
  }
  return ordered;
}

function storeOrder(
  projectId: string,
  kind: Kind,
  ordered: readonly ProjectSpec[],
  fileNames: ReadonlyMap<string, string>,
): void {
  let earliest = Infinity;
  // Places count from 0, while the numbers in file names count from 1.
  for (const [place, { id, specOrder, fileName }] of ordered.entries()) {
    const newName = fileNames.get(id) ?? fileName;
    // A document that keeps both place and name is not written.
    if (specOrder === place && newName === fileName) continue;
    projectSpecRepo.update(id, { specOrder: place, fileName: newName });
    // Both the old and the new place count. When a, b, c becomes a, c, b, c goes from 2 to 1 and b
    // from 1 to 2, so the earliest is 1 and a stays built.
    if (specOrder !== place) earliest = Math.min(earliest, specOrder, place);
  }
  // At most file names have changed, which is no reason to build anything again.
  if (earliest === Infinity) return;
  // The order of skills concerns every spec, so this begins before the first place.
  if (kind === 'skill') invalidateSpecsFrom(projectId, -Infinity, REBUILD.skills);
  else invalidateSpecsFrom(projectId, earliest, REBUILD.order);
}
