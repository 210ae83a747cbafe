import { setTimeout as delay } from 'node:timers/promises';

import type { Client } from '@modelcontextprotocol/sdk/client/index.js';

import { messageOf } from '#shared/errors';
import type { McpCapabilities, McpDurableTask, McpServerConfig } from '#shared/records/mcp-server';

import { createLogger } from '../../core/logger';
import {
  completeDurableTask,
  failDurableTask,
  findDurableTask,
  isRunning,
  MAX_POLL_MS,
  MAX_TASK_MS,
  recordDurableTask,
  runningTasksOf,
  updateDurableTask,
} from './durable-task-records';
import { CANCELLED, startMcpTask, type ToolCall } from './tool-request';

const log = createLogger('mcp');

const RESULT_LIMIT_MS = 60_000;

/** The server knows no such task, or no tasks at all. Whatever else it says may pass. */
const FINAL_REFUSALS = [-32601, -32602];

/** Those who wait for a task, also while its server is away for a moment. */
const callers = new Map<string, PromiseWithResolvers<unknown> & { readonly serverId: string }>();

export const shouldUseDurableTasks = (
  { durableTasksEnabled }: McpServerConfig,
  { tasks, taskTools }: McpCapabilities,
): boolean => durableTasksEnabled && tasks && taskTools;

/**
 * Runs a tool as a task and waits for its result. A caller that gives up leaves the task running, and
 * the result is kept.
 */
export async function runAsTask(
  client: Client,
  serverId: string,
  call: ToolCall,
): Promise<unknown> {
  const started = await startMcpTask(client, call, MAX_TASK_MS);
  const task = recordDurableTask(serverId, call.name, started.task);
  const caller = { ...Promise.withResolvers<unknown>(), serverId };
  const cancel = () => caller.reject(new Error(CANCELLED));
  call.signal?.addEventListener('abort', cancel, { once: true });
  if (call.signal?.aborted) cancel();
  callers.set(task.id, caller);
  follow(client, task);
  try {
    return await caller.promise;
  } finally {
    callers.delete(task.id);
    call.signal?.removeEventListener('abort', cancel);
  }
}

/** Goes on with the tasks that the server still ran when it was last connected. */
export function resumeServer(client: Client, serverId: string): void {
  for (const task of runningTasksOf(serverId)) follow(client, task);
}

/** Nobody knows when the server will be back. Its tasks stay as they are. */
export function abandonCallers(serverId: string): void {
  for (const caller of callers.values()) {
    if (caller.serverId !== serverId) continue;
    caller.reject(
      new Error(
        'The connection to the MCP server ended while it ran this as a task. Connect the server again to receive the result.',
      ),
    );
  }
}

export async function cancelTask(client: Client, id: string): Promise<McpDurableTask> {
  const { remoteTaskId } = findDurableTask(id);
  const timeout = { timeout: MAX_POLL_MS };
  return updateDurableTask(id, await client.experimental.tasks.cancelTask(remoteTaskId, timeout));
}

function follow(client: Client, task: McpDurableTask): void {
  untilEnded(client, task).catch((error: unknown) =>
    log.warn('Nobody follows an MCP task any more', { id: task.id, error }),
  );
}

async function untilEnded(client: Client, followed: McpDurableTask): Promise<void> {
  const { id, remoteTaskId, deadlineAt } = followed;
  const { tasks } = client.experimental;
  const { CallToolResultSchema } = await import('@modelcontextprotocol/sdk/types.js');
  const fetchResult = (timeout: number) =>
    tasks.getTaskResult(remoteTaskId, CallToolResultSchema, { timeout });
  const fail = (message: string) => {
    failDurableTask(id, message);
    callers.get(id)?.reject(new Error(message));
  };

  let task = followed;
  let asking: Promise<unknown> | undefined;
  while (isRunning(task)) {
    if (Date.now() >= Date.parse(deadlineAt)) {
      return fail('Durable MCP task exceeded its bounded 24-hour deadline.');
    }
    await delay(task.pollIntervalMs, undefined, { ref: false });
    // The next connection goes on.
    if (!client.transport) return;
    try {
      const remote = await tasks.getTask(remoteTaskId, { timeout: MAX_POLL_MS });
      if (remote.status === 'completed') {
        const result = await fetchResult(RESULT_LIMIT_MS);
        completeDurableTask(id, result);
        callers.get(id)?.resolve(result);
        return;
      }
      task = updateDurableTask(id, remote);
      // The questions of a task come to whoever asks for its result.
      if (remote.status === 'input_required') {
        asking ??= fetchResult(MAX_TASK_MS)
          .catch(() => {})
          .finally(() => (asking = undefined));
      }
    } catch (error) {
      if (!client.transport) return;
      if (FINAL_REFUSALS.includes(Object(error).code)) return fail(messageOf(error));
      log.warn('An MCP server did not say how a task stands', { id, error: messageOf(error) });
    }
  }
  const outcome = task.status === 'cancelled' ? 'Remote MCP task was cancelled.' : undefined;
  callers.get(id)?.reject(new Error(outcome ?? (task.statusMessage || 'Remote MCP task failed.')));
}
