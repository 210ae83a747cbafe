import { workflowRequiresAi } from '#shared/ai-requirement';
import type { WorkflowSummary, WorkflowVersion } from '#shared/records/workflow';

import { Id } from '../../core/ids';
import { getDb, getRawDb, now, withTransaction } from '../client';
import { workflowDefinitions, workflowVersions } from '../schema/workflows';
import { integer, type RecordOf, table, text } from '../table';
import { openLogins, sealLogins } from './repository-address';

type DefinitionRow = RecordOf<typeof workflowDefinitions>;
type VersionRow = RecordOf<typeof workflowVersions>;

const definitionTimes = table('definition_times', {
  id: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
});

/** Definitions are long, and an old workflow has hundreds of versions. */
const { jsonContent: _, ...versionColumns } = workflowVersions.columns;
const versionOutlines = table('version_outlines', {
  ...versionColumns,
  stepCount: integer('NOT NULL'),
});

/** What lists show, as of the last save. A definition can be megabytes: it is read once after each. */
const summaries = new Map<string, WorkflowSummary>();

/** What only its JSON tells of a definition. */
type Outline = Pick<WorkflowSummary, 'stepCount' | 'category' | 'requiresAi'>;

export type StoredDefinition = Pick<DefinitionRow, 'id' | 'jsonContent'>;
export type StoredVersion = Pick<VersionRow, 'id' | 'workflowId' | 'jsonContent'>;

export type NewSnapshot = Omit<VersionRow, 'id' | 'createdAt'>;

export interface VersionedSave extends Pick<
  DefinitionRow,
  'id' | 'name' | 'version' | 'enabled' | 'jsonContent'
> {
  readonly action: VersionRow['action'];
  /** The definition before this save. It is kept too, unless its version has a snapshot. */
  readonly previous?: Pick<DefinitionRow, 'name' | 'version' | 'jsonContent'>;
}

/** Snapshots kept of each workflow beside the newest of every version. */
const WORKFLOW_VERSION_RETENTION = 100;

const NEWEST_FIRST = ['createdAt desc', 'id desc'] as const;

/** Workflow definitions and their history. The JSON is kept unchanged, but for logins in it. */
export const workflowRepo = {
  /** Stores a definition without a trace in the history. */
  upsert(id: string, name: string, version: string, enabled: boolean, jsonContent: string): void {
    const time = now();
    summaries.delete(id);
    getDb().upsert(
      workflowDefinitions,
      {
        id,
        name,
        version,
        enabled,
        jsonContent: sealLogins(jsonContent),
        createdAt: time,
        updatedAt: time,
      },
      ['createdAt'],
    );
  },

  get(id: string): StoredDefinition | null {
    const row = getDb().one(workflowDefinitions, { id });
    return row && { id, jsonContent: openLogins(row.jsonContent, id) };
  },

  /** Last changed first. */
  list(): WorkflowSummary[] {
    const stored = getDb().read(
      definitionTimes,
      'SELECT id, updated_at FROM workflow_definitions ORDER BY updated_at DESC, rowid DESC',
    );
    const changed = stored
      .filter(({ id, updatedAt }) => summaries.get(id)?.updatedAt !== updatedAt)
      .map(({ id }) => id);
    for (const row of getDb().list(workflowDefinitions, { where: { id: changed } })) {
      summaries.set(row.id, toSummary(row));
    }
    return stored.flatMap(({ id }) => summaries.get(id) ?? []);
  },

  /** The definitions whose JSON holds the text somewhere, in the order of the list. */
  listHolding: (text: string): DefinitionRow[] =>
    getDb()
      .read(
        workflowDefinitions,
        `SELECT * FROM workflow_definitions WHERE instr(json_content, ?) > 0
         ORDER BY updated_at DESC, rowid DESC`,
        text,
      )
      .map((row) => ({ ...row, jsonContent: openLogins(row.jsonContent, row.id) })),

  /** Adds a state to the workflow's history, and drops what the history no longer keeps. */
  snapshot: ({ workflowId, name, version, action, jsonContent }: NewSnapshot): WorkflowVersion =>
    withTransaction(() => {
      const row = getDb().insert(workflowVersions, {
        id: Id.workflowVersion(),
        workflowId,
        name,
        version,
        action,
        jsonContent: sealLogins(jsonContent),
        createdAt: nextSnapshotTime(workflowId),
      });
      dropSuperseded(workflowId);
      return toVersion(row);
    }),

  /** Stores a definition together with its snapshot: both, or neither. */
  saveVersioned: ({ previous, action, ...definition }: VersionedSave): WorkflowVersion =>
    withTransaction(() => {
      const { id: workflowId, name, version, enabled, jsonContent } = definition;
      if (previous && !workflowRepo.getSemanticVersion(workflowId, previous.version)) {
        workflowRepo.snapshot({ ...previous, workflowId, action: 'updated' });
      }
      workflowRepo.upsert(workflowId, name, version, enabled, jsonContent);
      return workflowRepo.snapshot({ workflowId, name, version, action, jsonContent });
    }),

  /** Newest first. */
  history: (workflowId: string): WorkflowVersion[] =>
    getDb().read(
      versionOutlines,
      `SELECT id, workflow_id, name, version, action, created_at,
         coalesce(CASE WHEN json_valid(json_content)
           THEN json_array_length(json_content, '$.steps') END, 0) AS step_count
       FROM workflow_versions WHERE workflow_id = ? ORDER BY created_at DESC, id DESC`,
      workflowId,
    ),

  getVersion: (workflowId: string, id: string): StoredVersion | null =>
    storedVersion({ workflowId, id }),

  /** The newest snapshot with that version text. */
  getSemanticVersion: (workflowId: string, version: string): StoredVersion | null =>
    storedVersion({ workflowId, version }),

  /** Deletes the workflow with its history. Tasks that ran it keep their own copy. */
  remove: (id: string): void =>
    withTransaction(() => {
      getDb().delete(workflowVersions, { workflowId: id });
      getDb().delete(workflowDefinitions, { id });
      summaries.delete(id);
    }),
};

function storedVersion(where: Partial<VersionRow>): StoredVersion | null {
  const [row] = getDb().list(workflowVersions, { where, order: NEWEST_FIRST, limit: 1 });
  if (!row) return null;
  const { id, workflowId, jsonContent } = row;
  return { id, workflowId, jsonContent: openLogins(jsonContent, workflowId) };
}

/** The current time, but later than every other snapshot, because the latest one is the current. */
function nextSnapshotTime(workflowId: string): string {
  const [newest] = getDb().list(workflowVersions, {
    where: { workflowId },
    order: NEWEST_FIRST,
    limit: 1,
  });
  const earliest = newest ? Date.parse(newest.createdAt) + 1 : 0;
  return new Date(Math.max(Date.now(), earliest)).toISOString();
}

/** Of the snapshots that a newer one of the same version replaced, only the newest stay. */
function dropSuperseded(workflowId: string): void {
  getRawDb()
    .prepare(
      `DELETE FROM workflow_versions WHERE id IN (
         SELECT id FROM (
           SELECT id, created_at,
             row_number() OVER (PARTITION BY version ORDER BY created_at DESC, id DESC) AS place
           FROM workflow_versions WHERE workflow_id = ?)
         WHERE place > 1 ORDER BY created_at DESC, id DESC LIMIT -1 OFFSET ?)`,
    )
    .run(workflowId, WORKFLOW_VERSION_RETENTION);
}

function toSummary(row: DefinitionRow): WorkflowSummary {
  const { id, name, version, enabled, createdAt, updatedAt, jsonContent } = row;
  return { id, name, version, enabled, createdAt, updatedAt, ...outline(jsonContent) };
}

function toVersion({ jsonContent, ...row }: VersionRow): WorkflowVersion {
  return { ...row, stepCount: outline(jsonContent).stepCount };
}

/** A definition that cannot be read might need an agent, so it does. */
function outline(jsonContent: string): Outline {
  try {
    const definition = JSON.parse(jsonContent);
    const { steps, category } = definition;
    return {
      stepCount: Array.isArray(steps) ? steps.length : 0,
      category: typeof category === 'string' && category ? category : 'General',
      requiresAi: workflowRequiresAi(definition),
    };
  } catch {
    return { stepCount: 0, category: 'General', requiresAi: true };
  }
}
