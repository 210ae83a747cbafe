/*
 * Keeps a database row for each task that runs on a remote MCP server, so that its result can
 * still be fetched after the connection or the app has ended. A task is recorded once and then
 * updated, completed or failed by its local id. These changes share one path, which stamps the
 * time, reads the row back and publishes it as an event.
 */
import { randomUUID } from 'node:crypto';

import { IPC_EVENTS } from '#shared/channels';
import type { McpDurableTask, McpTaskStatus } from '#shared/records/mcp-server';
import { recordOf } from '#shared/workflow/json-value';

import { eventBus } from '../../core/event-bus';
import { getDb, now, safeParse } from '../../database/client';
import { mcpDurableTasks } from '../../database/schema/integrations';
import type { RecordOf } from '../../database/table';

/**
 * 24 hours, counted from the moment a task is first recorded.
 */
export const MAX_TASK_MS = 24 * 60 * 60_000;
export const MAX_POLL_MS = 30_000;
const MIN_POLL_MS = 250;
const DEFAULT_POLL_MS = 1000;

const MAX_LISTED = 500;
const MAX_ERROR_LENGTH = 1000;
const MAX_RESULT_BYTES = 2 * 1024 * 1024;
/**
 * Stored in place of a result that is too large. It is JSON itself, so it is read back like any
 * other result.
 */
const OMITTED = JSON.stringify({
  omitted: true,
  reason: 'Remote MCP result exceeded the 2 MB durable-storage limit.',
});

/** A task as its server describes it. */
export interface RemoteTask {
  readonly taskId: string;
  readonly status: McpTaskStatus;
  readonly statusMessage?: string | undefined;
  /**
   * Comes from the server unchecked, and is brought into range before it is stored.
   */
  readonly pollInterval?: unknown;
}

export const isRunning = ({ status }: Pick<McpDurableTask, 'status'>): boolean =>
  status === 'working' || status === 'input_required';

export const listDurableTasks = (): McpDurableTask[] =>
  getDb()
    .list(mcpDurableTasks, { order: ['updatedAt desc'], limit: MAX_LISTED })
    .map(toTask);

/**
 * The statuses repeat those of isRunning as a database filter, so the two have to change together.
 */
export const runningTasksOf = (serverId: string): McpDurableTask[] =>
  getDb()
    .list(mcpDurableTasks, { where: { serverId, status: ['working', 'input_required'] } })
    .map(toTask);

export function findDurableTask(id: string): McpDurableTask {
  const row = getDb().one(mcpDurableTasks, { id });
  if (!row) throw new Error('Durable MCP task not found.');
  return toTask(row);
}

/** Keeps a task from its first moment on: whatever happens then, its result can be fetched. */
export function recordDurableTask(
  serverId: string,
  toolName: string,
  task: RemoteTask,
): McpDurableTask {
  const time = now();
  // A task that is already known keeps its id, deadline and creation time, so recording it twice
  // makes no second row.
  const { id } =
    getDb().one(mcpDurableTasks, { serverId, remoteTaskId: task.taskId }) ??
    getDb().insert(mcpDurableTasks, {
      id: `MT-${randomUUID()}`,
      serverId,
      remoteTaskId: task.taskId,
      toolName,
      status: task.status,
      deadlineAt: new Date(Date.now() + MAX_TASK_MS).toISOString(),
      correlationJson: JSON.stringify({ serverId, toolName }),
      createdAt: time,
      updatedAt: time,
    });
  // Also runs for a new row: it adds the message and the poll interval and publishes the task.
  return updateDurableTask(id, task);
}

/** Writes what the server says about a task now. */
export const updateDurableTask = (id: string, task: RemoteTask): McpDurableTask =>
  write(id, {
    status: task.status,
    statusMessage: task.statusMessage ?? null,
    pollIntervalMs: boundedPoll(task.pollInterval),
  });

/** What the server said of it is what it last did, which is no news any more. */
export const completeDurableTask = (id: string, result: unknown): McpDurableTask =>
  write(id, {
    status: 'completed',
    statusMessage: null,
    resultJson: boundedResult(result),
    errorMessage: null,
  });

/**
 * The patch names no result, so one that is already stored stays.
 */
export const failDurableTask = (id: string, error: string): McpDurableTask =>
  write(id, { status: 'failed', errorMessage: error.slice(0, MAX_ERROR_LENGTH) });

function write(id: string, patch: Partial<RecordOf<typeof mcpDurableTasks>>): McpDurableTask {
  getDb().update(mcpDurableTasks, { id }, { ...patch, updatedAt: now() });
  // Read back so that listeners and the caller get the whole task as stored, not just the patch.
  const task = findDurableTask(id);
  eventBus.publish(IPC_EVENTS.mcpDurableTaskUpdated, task);
  return task;
}

export function boundedPoll(interval: unknown): number {
  // An interval of 100 becomes 250, 1999.7 becomes 1999, 60000 becomes 30000, and the text "500"
  // gives the default of 1000.
  const wanted = typeof interval === 'number' ? Math.trunc(interval) : DEFAULT_POLL_MS;
  return Math.min(Math.max(wanted, MIN_POLL_MS), MAX_POLL_MS);
}

function boundedResult(result: unknown): string | null {
  // JSON.stringify gives no string for undefined, so a missing result is turned into null first
  // and stored as no result.
  const json = JSON.stringify(result ?? null);
  if (json === 'null') return null;
  // Measured in bytes, as characters outside ASCII take more than one.
  return Buffer.byteLength(json) > MAX_RESULT_BYTES ? OMITTED : json;
}

/**
 * The two JSON columns are replaced by their parsed values, and the other columns pass through
 * unchanged.
 */
function toTask(row: RecordOf<typeof mcpDurableTasks>): McpDurableTask {
  const { resultJson, correlationJson, ...fields } = row;
  return {
    ...fields,
    status: fields.status as McpTaskStatus,
    result: resultJson === null ? null : safeParse<unknown>(resultJson, null),
    correlation: recordOf(safeParse(correlationJson, {})),
  };
}
