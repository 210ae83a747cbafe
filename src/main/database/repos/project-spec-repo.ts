/*
 * Keeps the specs and skills of projects, two kinds of file in one table that are listed and
 * numbered separately. The build state and the assurance of a spec have separate update methods,
 * so that writing one leaves the other as it was. Both write first and then read the row again,
 * which is how an unknown id comes to give null. Contract and result are JSON text in the row and
 * are decoded by toSpec.
 */
import type { ProjectSpec } from '#shared/records/project';

import { Id } from '../../core/ids';
import { getDb, now, safeParse, toJson } from '../client';
import { projectSpecs } from '../schema/projects';
import { integer, type RecordOf, table, text } from '../table';

type SpecRow = RecordOf<typeof projectSpecs>;

export type NewProjectSpec = Pick<ProjectSpec, 'projectId' | 'fileName' | 'title' | 'specOrder'> &
  Partial<Pick<ProjectSpec, 'kind'>>;

/**
 * Holds no assurance fields, and no projectId: by its type, a spec cannot be moved to another
 * project through a patch.
 */
export type ProjectSpecPatch = Partial<
  Pick<
    ProjectSpec,
    | 'fileName'
    | 'kind'
    | 'title'
    | 'specOrder'
    | 'status'
    | 'errorMessage'
    | 'builtAt'
    | 'staleReason'
    | 'builtHash'
  >
>;

/**
 * The contract and the result are objects here and need encoding, so they cannot be handed to the
 * database as they stand.
 */
export type SpecAssurancePatch = Partial<
  Pick<ProjectSpec, 'assuranceStatus' | 'completionContract' | 'assuranceResult'>
>;

/**
 * Describes the rows of the query in countsByProject, so that they can be read with typed
 * properties. It is a shape for reading a result, and nothing here stores rows under this name.
 */
const specCounts = table('spec_counts', {
  projectId: text('NOT NULL'),
  specs: integer('NOT NULL'),
});

export const projectSpecRepo = {
  // A new file begins as queued and with its assurance not started, whatever its kind. Both times
  // come from one reading of the clock and are therefore equal.
  create(spec: NewProjectSpec): ProjectSpec {
    const time = now();
    return toSpec(
      getDb().insert(projectSpecs, {
        ...spec,
        id: Id.project(),
        status: 'queued',
        assuranceStatus: 'not_started',
        createdAt: time,
        updatedAt: time,
      }),
    );
  },

  get(id: string): ProjectSpec | null {
    const row = getDb().one(projectSpecs, { id });
    return row && toSpec(row);
  },

  /** In the order in which they are built. */
  listByProject: (projectId: string, kind: ProjectSpec['kind'] = 'spec'): ProjectSpec[] =>
    getDb()
      .list(projectSpecs, {
        where: { projectId, kind },
        order: ['specOrder asc', 'createdAt asc', 'rowid asc'],
      })
      .map(toSpec),

  /** Writes what the patch holds and returns the spec, or null when there is none. */
  update(id: string, patch: ProjectSpecPatch): ProjectSpec | null {
    getDb().update(projectSpecs, { id }, { ...patch, updatedAt: now() });
    return projectSpecRepo.get(id);
  },

  /** The same for what is known of its completion. */
  updateAssurance(id: string, patch: SpecAssurancePatch): ProjectSpec | null {
    // What the patch leaves out arrives as undefined and keeps its column, while an explicit null
    // clears the stored contract or result.
    getDb().update(
      projectSpecs,
      { id },
      {
        assuranceStatus: patch.assuranceStatus,
        completionContractJson: toJson(patch.completionContract),
        assuranceResultJson: toJson(patch.assuranceResult),
        updatedAt: now(),
      },
    );
    return projectSpecRepo.get(id);
  },

  remove: (id: string): void => void getDb().delete(projectSpecs, { id }),

  /** Deletes the specs and skills of a project. */
  removeByProject: (projectId: string): void => void getDb().delete(projectSpecs, { projectId }),

  /** The place after the last file of that kind. */
  nextOrder(projectId: string, kind: ProjectSpec['kind'] = 'spec'): number {
    // Takes the highest place rather than the number of files, so gaps left by removed files cause
    // no duplicates: places 2 and 4 give 5. Without files of that kind the first place is 0.
    const [last] = getDb().list(projectSpecs, {
      where: { projectId, kind },
      order: ['specOrder desc'],
      limit: 1,
    });
    return last ? last.specOrder + 1 : 0;
  },

  /** The number of specs by project; a project without any is missing. */
  countsByProject: (): Map<string, number> =>
    new Map(
      getDb()
        .read(
          specCounts,
          `SELECT project_id, count(*) AS specs FROM project_specs
           WHERE kind = 'spec' GROUP BY project_id`,
        )
        .map(({ projectId, specs }) => [projectId, specs]),
    ),
};

/**
 * JSON that cannot be parsed reads as null, so one damaged column does not make the whole spec
 * unreadable.
 */
const toSpec = ({ completionContractJson, assuranceResultJson, ...row }: SpecRow): ProjectSpec => ({
  ...row,
  completionContract: safeParse<ProjectSpec['completionContract']>(completionContractJson, null),
  assuranceResult: safeParse<ProjectSpec['assuranceResult']>(assuranceResultJson, null),
});
