/*
 * Turns a tool call into a task and answers with its result, or with how it stands when the
 * waiting ends first. `runTool` takes a slot, starts the task, looks at it again and again until
 * it is over, blocked, out of time or no longer waited for, and gives the slot back. Errors on the
 * way become error results instead of rejections. `describeRun` makes the answer from the task and
 * its outputs.
 */
import { setTimeout as delay } from 'node:timers/promises';

import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';

import { messageOf } from '#shared/errors';
import type { McpToolCandidate } from '#shared/records/own-mcp-server';
import type { Task } from '#shared/records/task';
import type { TaskStatus } from '#shared/task-status';

import { recordAudit } from '../audit/audit';
import { taskService } from '../task-commands/task-service';
import { boundedOutput } from './mcp-server-tools';
import { serverSettings } from './server-settings';

const MAX_CONCURRENT_RUNS = 3;
const RUN_WAIT_MS = 120_000;
const LOOK_EVERY_MS = 1000;

const FINISHED: readonly TaskStatus[] = ['COMPLETED', 'FAILED', 'CANCELLED'];

/** Tool calls that wait for their runs. */
let activeRuns = 0;

export const textResult = (text: string, isError = false): CallToolResult => ({
  content: [{ type: 'text', text }],
  isError,
});

/**
 * Starts a run and waits for its result, as long as somebody waits for the answer. The run goes on
 * without them.
 */
export async function runTool(
  { toolName: tool }: McpToolCandidate,
  start: () => Task,
  { client, signal }: { readonly client: string; readonly signal: AbortSignal },
): Promise<CallToolResult> {
  // Nothing is awaited between this check and the count going up, so two calls can't both take the
  // last slot.
  if (activeRuns >= MAX_CONCURRENT_RUNS) {
    const refusal = `Orvane is already running ${MAX_CONCURRENT_RUNS} tool calls. Try again when one finishes.`;
    return textResult(refusal, true);
  }
  activeRuns += 1;
  const startedAt = Date.now();
  try {
    const { id } = startRun(tool, start, client);
    const task = await waitForRun(id, signal);
    recordAudit({
      action: 'MCP Server Tool Called',
      newValue: { tool, client, taskId: id, durationMs: Date.now() - startedAt },
    });
    const hasFailed = task?.status === 'FAILED' || task?.status === 'CANCELLED';
    // Awaited here, so that a failure while reading the outputs still reaches the catch below.
    return await describeRun(task, hasFailed);
  } catch (error) {
    return textResult(messageOf(error), true);
  } finally {
    // Frees the slot when the waiting ends, though the run may go on: the limit is on waiting
    // calls, not on runs.
    activeRuns -= 1;
  }
}

function startRun(tool: string, start: () => Task, client: string): Task {
  try {
    const task = start();
    // Kept so that `isOwnRun` later lets clients ask for this run.
    serverSettings.rememberRun(task.id);
    return task;
  } catch (error) {
    const newValue = { tool, client, error: messageOf(error) };
    recordAudit({ action: 'MCP Server Tool Failed', newValue });
    throw error;
  }
}

async function waitForRun(id: string, signal: AbortSignal): Promise<Task | null> {
  const end = Date.now() + RUN_WAIT_MS;
  for (;;) {
    const task = taskService.get(id);
    // A blocked run needs a person, so waiting on would only use up the time. A paused one is
    // waited for until the limit.
    const isOver = !task || isFinished(task) || task.status === 'BLOCKED';
    if (isOver || Date.now() >= end || signal.aborted) return task;
    // An abort makes the delay reject at once. That is swallowed, and the next round returns the
    // task as it then stands.
    await delay(LOOK_EVERY_MS, undefined, { signal }).catch(() => {});
  }
}

const isFinished = ({ status }: Task): boolean => FINISHED.includes(status);

/** How a run stands, with its output once it is over. */
export async function describeRun(task: Task | null, isError = false): Promise<CallToolResult> {
  if (!task) return textResult('That run no longer exists.', true);
  const { id, status, errorMessage } = task;
  if (!isFinished(task)) {
    const waitsForPerson = status === 'BLOCKED' || status === 'PAUSED';
    const state = waitsForPerson
      ? 'It is waiting for a person (an approval or a decision in Orvane).'
      : 'It is still working.';
    const advice = `Call get_run with run_id "${id}" to get the result later.`;
    // A blocked run says what a person has to do.
    const need = status === 'BLOCKED' && errorMessage ? `\n\n${errorMessage}` : '';
    return textResult(`Run ${id}: ${status}. ${state} ${advice}${need}`);
  }
  const reason = status === 'COMPLETED' ? null : errorMessage;
  const head = [`Run ${id}: ${status}.`, reason].filter(Boolean).join(' ');
  return textResult(boundedOutput(`${head}\n\n${await outputOf(id)}`), isError);
}

async function outputOf(id: string): Promise<string> {
  const outputs = await taskService.outputs(id);
  // A single output comes without a heading; from two on, each gets its path above it, as in `##
  // a.md`.
  if (outputs.length > 1) {
    return outputs.map(({ path, content }) => `## ${path}\n${content}`).join('\n\n');
  }
  return outputs[0]?.content ?? '(The run produced no output.)';
}
