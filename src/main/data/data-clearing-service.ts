/*
 * Counts and clears the open profile's data by category. Clearing first stops the work that could
 * write again, then notes which records and folders are about to go, deletes the rows in one
 * transaction, and only then publishes events and removes folders and the search index. A table,
 * folder or index that cannot be removed ends up in the report's failures. Work that will not
 * stop, or a disk problem, rejects instead, before any record is announced as gone.
 */
import { IPC_EVENTS } from '#shared/channels';
import { SYNC_COLLECTION_IDS } from '#shared/channels/sync';
import {
  CLEAR_CATEGORY_IDS,
  type ClearCategoryId,
  type ClearingReport,
} from '#shared/channels/user-data';
import { messageOf } from '#shared/errors';
import { CLEAR_CATEGORIES } from '#shared/records/clear-category';

import { recordAudit } from '../audit/audit';
import { tellListsChanged } from '../backup/tell-lists-changed';
import { describeDiskProblem } from '../core/disk-problem';
import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { profileService } from '../core/profiles';
import { getRawDb, withTransaction } from '../database/client';
import { settingsRepo } from '../database/repos/settings-repo';
import { vectorIndexService } from '../knowledge/vector-index-service';
import { clearRecentProviderErrors } from '../providers/gateway/provider-error-log';
import { autoSyncService } from '../sync/auto-sync-service';
import { pauseWithoutWorkflow } from '../sync/pause-without-workflow';
import { clearedTables } from './cleared-tables';
import { managedWorkspaces, removeWorkspaces } from './managed-workspaces';
import { resumeSchedules, stopWork } from './stop-work';

const log = createLogger('data-clearing');

const { taskDeleted, assistantSessionDeleted, providersUpdated } = IPC_EVENTS;

/** Records that windows go on to show until they hear that these are gone. */
const FOLLOWED: {
  /**
   * A category without an entry here publishes no event for its single records.
   */
  readonly [Id in ClearCategoryId]?: {
    readonly table: string;
    readonly event: typeof taskDeleted | typeof assistantSessionDeleted | typeof providersUpdated;
  };
} = {
  tasks: { table: 'tasks', event: taskDeleted },
  assistant: { table: 'assistant_sessions', event: assistantSessionDeleted },
  agents: { table: 'providers', event: providersUpdated },
};

/** Wipes kinds of data from the open profile. Folders that the user chose are never touched. */
export const dataClearingService = {
  /** The number of rows in each category. */
  summary: (): Record<ClearCategoryId, number> => {
    // Each category adds up its tables: with 3 and 5 rows in two tables it counts 8. These are
    // rows, so the sum can exceed the number of things a user sees.
    const counts = CLEAR_CATEGORY_IDS.map((id) => {
      const rows = clearedTables(id).map(countRows);
      return [id, rows.reduce((sum, count) => sum + count, 0)] as const;
    });
    return Object.fromEntries(counts) as Record<ClearCategoryId, number>;
  },

  /** Ends what still works on the data, then removes the rows, and last what lies in files. */
  async clear(categories: readonly ClearCategoryId[]): Promise<ClearingReport> {
    // Filtering the known ids, rather than using the argument, removes duplicates and fixes the
    // order: tasks, workflows, tasks becomes workflows, tasks.
    const cleared = CLEAR_CATEGORY_IDS.filter((id) => categories.includes(id));
    const removes = (files: 'vector-index' | 'task-workspaces') =>
      cleared.some((id) => CLEAR_CATEGORIES[id].removesFiles === files);
    // With nothing to clear, no work is stopped and no audit entry is written.
    if (cleared.length === 0) {
      return {
        cleared,
        removedRows: {},
        removedWorkspaces: 0,
        clearedVectorIndex: false,
        failures: [],
      };
    }
    // Must finish before any row goes, or a running task could write new rows after the deletion.
    // If it throws, everything stays.
    await stopWork(cleared);

    // Ids and folder names come out of the rows themselves, so both must be read before clearRows;
    // afterwards the queries would find nothing.
    const gone = cleared.flatMap(listFollowed);
    const workspaces = removes('task-workspaces') ? managedWorkspaces() : [];
    const collections = SYNC_COLLECTION_IDS.filter((id) => cleared.includes(id));
    autoSyncService.beforeClearing(collections);
    const { removedRows, failures } = clearRows(cleared);
    // Schedules and triggers that were kept may still name a deleted workflow; this switches them
    // off, and so has to follow the deletion.
    if (cleared.includes('workflows')) pauseWithoutWorkflow();
    // Published only once the transaction has ended, so no window drops a record that a rollback
    // would have kept.
    for (const { event, id } of gone) eventBus.publish(event, { id });
    // They describe errors that no figure counts any more.
    if (cleared.includes('analytics')) clearRecentProviderErrors();

    // Files cannot be rolled back, so they go after the rows. A failure here leaves a folder
    // behind, not a record without its files.
    const removal = await removeWorkspaces(workspaces);
    failures.push(...removal.failures);
    const indexFailure = removes('vector-index') ? await removeIndex() : undefined;
    if (indexFailure) failures.push(indexFailure);

    const report: ClearingReport = {
      cleared,
      removedRows,
      removedWorkspaces: removal.removed,
      clearedVectorIndex: removes('vector-index') && !indexFailure,
      failures,
    };
    log.info('Cleared Orvane data for the active profile.', {
      profile: profileService.active().id,
      ...report,
    });
    const { cleared: _, ...outcome } = report;
    // Written after the rows are gone; otherwise clearing the audit trail would delete this entry
    // too.
    recordAudit({ action: 'Orvane Data Cleared', newValue: { categories: cleared, ...outcome } });
    tellListsChanged(Object.fromEntries(collections.map((id) => [id, removedRows[id]])));
    return report;
  },
};

function countRows(table: string): number {
  try {
    // A table name cannot be bound as a parameter, so it is put into the text; the names come from
    // TABLES.
    return Number(getRawDb().prepare(`SELECT count(*) AS rows FROM ${table}`).get()?.['rows']);
  } catch (error) {
    log.warn('Could not count a table while summarising clearable data.', { table, error });
    // One unreadable table should not hide the figures of all the others.
    return 0;
  }
}

function listFollowed(category: ClearCategoryId) {
  const followed = FOLLOWED[category];
  if (!followed) return [];
  const rows = getRawDb().prepare(`SELECT id FROM ${followed.table}`).all();
  return rows.map((row) => ({ event: followed.event, id: String(row['id']) }));
}

function clearRows(cleared: readonly ClearCategoryId[]) {
  try {
    // The `finally` runs after success and after a disk error alike, because stopWork has already
    // halted the scheduler.
    return removeRows(cleared);
  } finally {
    resumeSchedules(cleared);
  }
}

/** All in one transaction. A table that cannot be emptied does not keep the others. */
function removeRows(cleared: readonly ClearCategoryId[]) {
  const failures: string[] = [];
  const removedRows: Record<string, number> = {};
  // An error that leaves this callback rolls back every category. One caught inside leaves the
  // deletions of the other tables in place.
  withTransaction(() => {
    for (const id of cleared) {
      const { label, settings = [] } = CLEAR_CATEGORIES[id];
      settings.forEach(settingsRepo.removeStartingWith);
      let rows = 0;
      // Referring tables come first, since foreign keys are enforced and deleting a row that is
      // still referred to could fail.
      for (const table of clearedTables(id)) {
        try {
          rows += getRawDb().prepare(`DELETE FROM ${table}`).run().changes;
        } catch (error) {
          // No table of a failing disk can be emptied, and SQLite may have ended the transaction.
          if (describeDiskProblem(error)) throw error;
          log.warn('Could not clear a table.', { table, error });
          failures.push(`${label} was not fully cleared (${table}).`);
        }
      }
      removedRows[id] = rows;
    }
  });
  return { removedRows, failures };
}

async function removeIndex(): Promise<string | undefined> {
  try {
    await vectorIndexService.dropAll();
    return undefined;
  } catch (error) {
    // Returned rather than thrown: the rows are already gone, and the report still has to be made.
    return `The knowledge search index could not be removed: ${messageOf(error)}`;
  }
}
