import { setTimeout as delay } from 'node:timers/promises';

import type { ClearCategoryId } from '#shared/channels/user-data';

import { vibeAgenticService } from '../agents/chat/vibe-agentic-service';
import { assistantService } from '../assistant/assistant-service';
import { closeAllSessions } from '../data-sources/session-pool';
import { projectRepo } from '../database/repos/project-repo';
import { taskRepo } from '../database/repos/task-repo';
import { webhookTriggerRepo } from '../database/repos/webhook-trigger-repo';
import { taskQueue } from '../engine/task-queue';
import { managedOAuthService } from '../integrations/managed-oauth-service';
import { mcpManager } from '../mcp/mcp-manager';
import { projectSpecService } from '../projects/project-spec-service';
import { schedulerService } from '../scheduler/scheduler-service';
import { WORKSPACE_HOLDING_STATUSES } from '../tasks/workspace-lock-service';
import { endRegistration } from '../webhook/publishing/registrations';
import { webhookRelayClient } from '../webhook/relay/relay-client';
import { runService } from '../workspaces/run/run-service';
import { terminalService } from '../workspaces/terminal/terminal-service';
import { workspaceWatcher } from '../workspaces/workspace-watcher';

/** A run ends with the step that it is at, which may be a build. */
const PATIENCE_MS = 60_000;
const CHECK_EVERY_MS = 50;

/** What works on the data of a category, and would write to it again. */
const WORKERS: { readonly [Id in ClearCategoryId]?: () => Promise<void> } = {
  connectors: stopConnectors,
  projects: stopBuilds,
  tasks: stopTasks,
  assistant: async () => assistantService.stop(),
  triggers: stopTriggers,
};

/** Fails when something does not stop: its data must stay until it has. */
export async function stopWork(categories: readonly ClearCategoryId[]): Promise<void> {
  for (const id of categories) await WORKERS[id]?.();
}

/** Schedules that could not be cleared are still there, and the user counts on them. */
export function resumeSchedules(categories: readonly ClearCategoryId[]): void {
  if (categories.includes('triggers')) schedulerService.recover();
}

async function stopTriggers(): Promise<void> {
  schedulerService.stop();
  // Who is not told goes on to call.
  for (const { id } of webhookTriggerRepo.list()) {
    endRegistration(id);
    void webhookRelayClient.deregisterTrigger(id);
  }
}

async function stopConnectors(): Promise<void> {
  await mcpManager.disconnectAll();
  // A sign-in that ends later would store what it was granted.
  managedOAuthService.shutdown();
  await closeAllSessions();
}

async function stopBuilds(): Promise<void> {
  const building = projectRepo.list().filter(({ id }) => projectSpecService.isRunning(id));
  for (const { id } of building) projectSpecService.cancel(id);
  await untilEnded(building, projectSpecService.isRunning);
}

async function stopTasks(): Promise<void> {
  // A build would start new ones.
  await stopBuilds();
  const tasks = taskRepo.listByStatuses(WORKSPACE_HOLDING_STATUSES);
  for (const { id } of tasks) taskQueue.forceStop(id);
  await vibeAgenticService.stop();
  await Promise.all(runService.list().map(({ taskId }) => runService.stop(taskId)));
  terminalService.disposeAll();
  workspaceWatcher.stopAll();
  await untilEnded(tasks, taskQueue.isRunning);
}

async function untilEnded(
  work: readonly { readonly id: string; readonly name: string }[],
  isRunning: (id: string) => boolean,
): Promise<void> {
  const end = Date.now() + PATIENCE_MS;
  for (const { id, name } of work) {
    while (isRunning(id)) {
      if (Date.now() > end) {
        throw new Error(`"${name}" is still stopping, so nothing was cleared. Try again soon.`);
      }
      await delay(CHECK_EVERY_MS);
    }
  }
}
