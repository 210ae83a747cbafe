/*
 * Keeps projects in the database and translates between their rows and the records used elsewhere.
 * Rules and verification are JSON text in a row; writes encode them, and toProject decodes them on
 * the way out, with a default for what cannot be parsed. Updates read the row again afterwards, so
 * callers get the stored state. Removal also touches tasks, specs and settings, and therefore runs
 * in one transaction.
 */
import type { Project, ProjectVerification } from '#shared/records/project';

import { Id } from '../../core/ids';
import { getDb, now, safeParse, stripUndefined, toJson, withTransaction } from '../client';
import { projects, projectSpecs } from '../schema/projects';
import { settings } from '../schema/settings';
import { tasks } from '../schema/tasks';
import type { RecordOf } from '../table';

type ProjectRow = RecordOf<typeof projects>;

export type NewProject = Pick<Project, 'name' | 'workspaceRoot'> &
  Partial<
    Pick<
      Project,
      | 'description'
      | 'parentProjectId'
      | 'projectOrder'
      | 'aiRules'
      | 'defaultWorkflowId'
      | 'agentProviderId'
      | 'agentModel'
    >
  >;

/**
 * A missing or undefined field keeps its stored value, while null clears it where the field allows
 * null.
 */
export type ProjectPatch = Partial<Omit<Project, 'id' | 'createdAt' | 'updatedAt'>>;

/**
 * Rows without a place come first, as SQLite puts null before numbers. The rowid settles ties
 * between rows created in the same millisecond. Tasks are sorted by this too, so both tables need
 * these columns.
 */
const IN_PROJECT_ORDER = ['projectOrder asc', 'createdAt asc', 'rowid asc'] as const;

export const projectRepo = {
  create({ aiRules, ...project }: NewProject): Project {
    const time = now();
    return toProject(
      getDb().insert(projects, {
        ...project,
        id: Id.project(),
        status: 'draft',
        aiRulesJson: rulesJson(aiRules),
        createdAt: time,
        updatedAt: time,
      }),
    );
  },

  /** Writes what the patch holds and returns the project, or null when there is none. */
  update(id: string, { aiRules, memory, verification, ...patch }: ProjectPatch): Project | null {
    // The reason of the old status does not explain the new one.
    const unexplained = patch.status && { statusReason: null, statusDetail: null };
    // The order of the spreads matters: a reason in the patch overrides the null set for a new
    // status. Undefined keys must be stripped first, or an undefined reason would replace that
    // null and the old reason would stay.
    getDb().update(
      projects,
      { id },
      {
        ...unexplained,
        ...stripUndefined(patch),
        aiRulesJson: rulesJson(aiRules),
        memoryJson: memory,
        verificationJson: toJson(verification),
        updatedAt: now(),
      },
    );
    return projectRepo.get(id);
  },

  updateMemory(id: string, memory: string | null): void {
    getDb().update(projects, { id }, { memoryJson: memory, updatedAt: now() });
  },

  get(id: string): Project | null {
    const row = getDb().one(projects, { id });
    return row && toProject(row);
  },

  /** Newest first; those of one parent, or null for the top level, in their own order. */
  list: (where: Partial<Pick<Project, 'parentProjectId' | 'status'>> = {}): Project[] =>
    getDb()
      .list(projects, {
        where: stripUndefined(where),
        order:
          where.parentProjectId === undefined ? ['createdAt desc', 'rowid desc'] : IN_PROJECT_ORDER,
      })
      .map(toProject),

  listByParent: (parentProjectId: string): Project[] => projectRepo.list({ parentProjectId }),

  listTasksByProject: (projectId: string): RecordOf<typeof tasks>[] =>
    getDb().list(tasks, { where: { projectId }, order: IN_PROJECT_ORDER }),

  /**
   * Deletes the project with its specs and what was recorded of their builds. Its tasks stay, and its
   * own projects move to the top level.
   */
  remove(id: string): void {
    const db = getDb();
    // Tasks and child projects lose their place with their link, since it counted among the
    // siblings of this project. If a statement fails, none of the changes remain.
    withTransaction(() => {
      db.update(tasks, { projectId: id }, { projectId: null, projectOrder: null });
      db.update(projects, { parentProjectId: id }, { parentProjectId: null, projectOrder: null });
      db.delete(projectSpecs, { projectId: id });
      db.delete(settings, { key: `project.dependencyGraph.${id}` });
      db.delete(projects, { id });
    });
  },
};

/**
 * An empty list is stored as null and reads back as an empty list. Undefined stays undefined, so
 * an update without rules leaves the column alone.
 */
const rulesJson = (rules: readonly string[] | null | undefined) =>
  rules?.length === 0 ? null : toJson(rules);

/**
 * The memory is plain text despite the name of its column, so it is passed on without parsing.
 */
const toProject = ({ aiRulesJson, memoryJson, verificationJson, ...row }: ProjectRow): Project => ({
  ...row,
  aiRules: safeParse<string[]>(aiRulesJson, []),
  memory: memoryJson,
  verification: safeParse<ProjectVerification | null>(verificationJson, null),
});
