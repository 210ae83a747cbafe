import { randomUUID } from 'node:crypto';

import type { ManifestEntry } from '#shared/worker-calls/scan';

import { getDb, getRawDb, now, safeParse, withTransaction } from '../../database/client';
import { projectSpecCheckpoints } from '../../database/schema/project-assurance';
import type { NewRecordOf, RecordOf } from '../../database/table';

export type CheckpointRow = RecordOf<typeof projectSpecCheckpoints>;

/** One row for each attempt. Of a spec only the newest counts. */
export const checkpointRows = {
  latest: (specId: string): CheckpointRow | undefined =>
    getDb().list(projectSpecCheckpoints, {
      where: { specId },
      order: ['createdAt desc', 'sequence desc'],
      limit: 1,
    })[0],

  /** Puts a new attempt in the place of the one before. */
  open: (
    attempt: Omit<
      NewRecordOf<typeof projectSpecCheckpoints>,
      'id' | 'attemptId' | 'sequence' | 'status' | 'createdAt' | 'updatedAt'
    >,
    previous: CheckpointRow | undefined,
  ): CheckpointRow =>
    withTransaction(() => {
      const time = previous ? laterThan(previous.createdAt) : now();
      // Nobody asks any more what the folder held then, and it can be long.
      if (previous) checkpointRows.write(previous, { status: 'superseded', manifestJson: '[]' });
      return getDb().insert(projectSpecCheckpoints, {
        ...attempt,
        id: randomUUID(),
        attemptId: randomUUID(),
        sequence: 0,
        status: 'active',
        createdAt: time,
        updatedAt: time,
      });
    }),

  /** Writes unless the row has changed since it was read, and tells whether it has. */
  write: (
    { id, status, sequence }: CheckpointRow,
    patch: Partial<Omit<CheckpointRow, 'id' | 'updatedAt'>>,
  ): boolean =>
    getDb().update(
      projectSpecCheckpoints,
      { id, status, sequence },
      { ...patch, updatedAt: now() },
    ) > 0,

  /** When work on other specs began after this attempt, and what the folder held at its last record. */
  workSince({ projectId, specId, createdAt }: WhoseWork): WorkSince | null {
    const find = (column: string, direction: 'ASC' | 'DESC') =>
      getRawDb()
        .prepare(
          `SELECT ${column} AS found FROM project_spec_checkpoints
           WHERE project_id = ? AND spec_id <> ? AND created_at > ?
           ORDER BY created_at ${direction} LIMIT 1`,
        )
        .get(projectId, specId, createdAt)?.['found'];
    const began = find('created_at', 'ASC');
    if (!began) return null;
    const manifest = safeParse<ManifestEntry[]>(String(find('manifest_json', 'DESC')), []);
    return {
      began: Date.parse(String(began)),
      files: new Map(manifest.map(({ path, fingerprint }) => [path, fingerprint])),
    };
  },

  /** The rows whose files may still be asked for. */
  liveIds: (): string[] =>
    getRawDb()
      .prepare(`SELECT id FROM project_spec_checkpoints WHERE status <> 'superseded'`)
      .all()
      .map(({ id }) => String(id)),

  manifestOf: (id: string): string =>
    getDb().one(projectSpecCheckpoints, { id })?.manifestJson ?? '',
};

type WhoseWork = Pick<CheckpointRow, 'projectId' | 'specId' | 'createdAt'>;

export interface WorkSince {
  readonly began: number;
  /** Fingerprints by path. */
  readonly files: ReadonlyMap<string, string>;
}

/** Two attempts can begin in one millisecond, and the newer one must be known. */
const laterThan = (time: string): string =>
  new Date(Math.max(Date.now(), Date.parse(time) + 1)).toISOString();
