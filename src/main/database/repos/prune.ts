import { getRawDb } from '../client';

const DAY_MS = 86_400_000;

/** Deletes the rows that are at least that many days old and tells how many there were. */
export function pruneOlderThan(table: 'audit_events' | 'metrics', days: number): number {
  return getRawDb()
    .prepare(`DELETE FROM ${table} WHERE timestamp <= ?`)
    .run(new Date(Date.now() - days * DAY_MS).toISOString()).changes;
}
