/*
 * Runs the clearing service against a real temporary database, real folders and the real task
 * queue, and checks what goes, what stays and who is told. Each test stores rows through the
 * repositories or services, clears some categories, and then looks at the report, the tables, the
 * files and the published events. Outgoing requests are replaced only where a trigger would call
 * Telegram. The last test breaks the database on purpose, to tell a single bad table from a disk
 * that refuses every write.
 */
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, afterEach, expect, it, onTestFinished, vi } from 'vitest';

import * as outbound from '#node/network/outbound-fetch';
import { IPC_EVENTS } from '#shared/channels';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { listAudit } from '../audit/audit';
import { encryptSecret } from '../core/crypto';
import { eventBus } from '../core/event-bus';
import { logBuffer } from '../core/log-buffer';
import { profileService } from '../core/profiles';
import { databaseSourceService } from '../data-sources/database-source-service';
import { getRawDb } from '../database/client';
import { useTemporaryDatabase } from '../database/database.fixture';
import { assistantRepo } from '../database/repos/assistant-repo';
import { dashboardRepo } from '../database/repos/dashboard-repo';
import { projectRepo } from '../database/repos/project-repo';
import { settingsRepo } from '../database/repos/settings-repo';
import { taskRepo } from '../database/repos/task-repo';
import { webhookTriggerRepo } from '../database/repos/webhook-trigger-repo';
import { TABLES } from '../database/tables';
import { provideStepHandlers } from '../engine/step-handlers';
import { taskQueue } from '../engine/task-queue';
import { sampleTask, taskReaches } from '../engine/task-run.fixture';
import { emailTriggerService } from '../email/email-trigger-service';
import { vectorIndexService } from '../knowledge/vector-index-service';
import {
  getRecentProviderErrors,
  recordProviderError,
} from '../providers/gateway/provider-error-log';
import { saveProvider } from '../providers/save-provider';
import { schedulerService } from '../scheduler/scheduler-service';
import { getStepHandler } from '../steps/handlers';
import { taskWorkspaceDir } from '../tasks/task-workspace';
import { webhookService } from '../webhook/webhook-service';
import { useWorkerPrograms } from '../workers/worker-programs.fixture';
import { workflowService } from '../workflows/workflow-service';
import { dataClearingService } from './data-clearing-service';

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { knowledge: './knowledge/entry.ts' });
afterAll(() => vectorIndexService.stop());

// Task folders lie outside the database, so they would otherwise remain for the next test.
afterEach(() => rmSync(profileService.workspacesDir(), { recursive: true, force: true }));

/**
 * The file inside makes the folder non-empty, so removing it has to be recursive.
 */
function makeFolder(path: string): string {
  mkdirSync(path, { recursive: true });
  writeFileSync(join(path, 'work.txt'), 'work');
  return path;
}

it('stops running tasks, clears them with their own folders, and leaves those of the user', async () => {
  provideStepHandlers(getStepHandler);
  // The step waits for a minute, so the task is surely still running when clearing begins and must
  // be stopped by force.
  const running = sampleTask([sampleStep('wait', 'DELAY', { seconds: 60 })]);
  const own = makeFolder(taskWorkspaceDir(running));
  const chosen = makeFolder(join(folder, 'my project'));
  // This task names its own folder, which therefore counts as the user's and is not even
  // considered for removal.
  sampleTask([], {}, { workspaceRoot: chosen });
  // A folder made for a task, but also used by a project below: clearing must keep it and say so
  // among the failures.
  const shared = makeFolder(taskWorkspaceDir(sampleTask([])));
  projectRepo.create({ name: 'Shop', workspaceRoot: shared });
  workflowService.create(sampleWorkflow([sampleStep('wait', 'DELAY', { seconds: 1 })]));
  settingsRepo.set('seed.sampleKnowledge', '1');
  taskQueue.enqueue(running);
  // Without this wait the task might still be queued, and the stopping of running work would go
  // untested.
  await taskReaches(running, 'EXECUTING');

  // Collects both kinds of event in one list: collection names from syncApplied and ids from
  // taskDeleted.
  const told: string[] = [];
  const stop = [
    eventBus.on(IPC_EVENTS.syncApplied, ({ payload }) => told.push(payload.collection)),
    eventBus.on(IPC_EVENTS.taskDeleted, ({ payload }) => told.push(payload.id)),
  ];
  expect(dataClearingService.summary()).toMatchObject({ workflows: 2, projects: 1, secrets: 0 });
  // The repeated and unordered categories are deliberate: the report lists each once, in the
  // service's own order.
  const report = await dataClearingService.clear(['tasks', 'workflows', 'tasks']);
  stop.forEach((end) => end());

  expect(report).toEqual({
    cleared: ['workflows', 'tasks'],
    removedRows: { workflows: 2, tasks: expect.any(Number) },
    removedWorkspaces: 1,
    clearedVectorIndex: false,
    failures: ['1 task workspace folder stayed, because a project or a schedule uses them.'],
  });
  // Only the folder of the running task goes. The chosen one and the one shared with the project
  // are still on disk.
  expect([own, chosen, shared].map((path) => existsSync(path))).toEqual([false, true, true]);
  expect(told).toEqual(expect.arrayContaining([running, 'workflows']));
  expect(taskQueue.isRunning(running)).toBe(false);
  expect(dataClearingService.summary()).toMatchObject({ workflows: 0, tasks: 0, projects: 1 });
  // A setting that belongs to neither category outlives the clearing.
  expect(settingsRepo.get('seed.sampleKnowledge')).toBe('1');
});

it('clears every category, and begins a new trail with that', async () => {
  // The summary has a key for each category, so a category added later is covered here without a
  // change.
  const everything = Object.keys(dataClearingService.summary()) as never[];
  dashboardRepo.upsert({ name: 'Sales', definition: {} });
  const shop = { name: 'Shop', engine: 'postgres', host: 'db', database: 'shop' } as const;
  databaseSourceService.upsert({ ...shop, username: 'me', password: 'secret' });
  // These errors are kept apart from the tables, so the check of empty tables below would not
  // notice them.
  recordProviderError({ id: 'a', providerName: 'OPENAI' }, 'ai:chat', 'No answer');
  const report = await dataClearingService.clear(everything);
  expect(report).toMatchObject({ cleared: everything, clearedVectorIndex: true, failures: [] });
  // The old trail is cleared with the rest, and the entry about the clearing is written
  // afterwards, so it stands alone.
  expect(listAudit().map(({ action }) => action)).toEqual(['Orvane Data Cleared']);
  // A table that no category clears would show up here with its rows, as would one whose deletion
  // failed. Only the new audit entry and the settings may remain.
  const left = TABLES.filter(({ name }) => getRawDb().prepare(`SELECT 1 FROM ${name}`).get());
  expect(left.map(({ name }) => name).sort()).toEqual(['audit_events', 'settings']);
  expect(getRecentProviderErrors()).toEqual([]);
  // Matches the warnings "Could not clear a table" and "Could not count a table". A failed count
  // is reported as 0, so the log is its only trace.
  expect(logBuffer.all().filter(({ message }) => /Could not c/.test(message))).toEqual([]);
});

it('switches off what would start a workflow that has gone', async () => {
  workflowService.create(sampleWorkflow([sampleStep('wait', 'DELAY', { seconds: 1 })]));
  // All three starters point at the sample workflow, which is about to be deleted while they
  // themselves are kept.
  const common = { name: 'Report', workflowId: 'sample' };
  schedulerService.create({
    ...common,
    scheduleType: 'CUSTOM_CRON',
    cronExpression: '0 0 1 1 *',
  });
  webhookService.create({ ...common, provider: 'generic' });
  emailTriggerService.create({ ...common, provider: 'gmail', username: 'anna@example.test' });
  await dataClearingService.clear(['workflows']);
  const starters = [
    ...schedulerService.list(),
    ...webhookService.list(),
    ...emailTriggerService.list(),
  ];
  // They are still listed, because the triggers category was not cleared, but none may fire for a
  // missing workflow.
  expect(starters.map(({ enabled }) => enabled)).toEqual([false, false, false]);
});

it('tells the windows which conversations and agents are gone', async () => {
  const { id: chat } = assistantRepo.createSession('Plans');
  const agent = saveProvider({ providerName: 'OLLAMA', baseUrl: '' });
  const told: string[] = [];
  const stop = [
    eventBus.on(IPC_EVENTS.assistantSessionDeleted, ({ payload }) => told.push(payload.id)),
    eventBus.on(IPC_EVENTS.providersUpdated, ({ payload }) => told.push(payload.id)),
  ];
  await dataClearingService.clear(['assistant', 'agents']);
  stop.forEach((end) => end());
  // The exact list also shows that nothing else was announced and that the assistant's records
  // come before the agents'.
  expect(told).toEqual([chat, agent]);
});

it('clears connectors with what the user granted them', async () => {
  const granted = ['mcp.oauth.v1.MC1', 'integration.oauth.tokens.v1.IN1'];
  for (const key of [...granted, 'mcpServer.port']) settingsRepo.set(key, 'sealed');
  // Clearing another category first shows that the grants go with connectors and not with just
  // anything.
  await dataClearingService.clear(['workflows']);
  expect(Object.keys(settingsRepo.pick(granted))).toHaveLength(2);
  await dataClearingService.clear(['connectors']);
  expect(settingsRepo.pick(granted)).toEqual({});
  // Settings are removed by the start of their key, and this one shares only "mcp" with a granted
  // key.
  expect(settingsRepo.get('mcpServer.port')).toBe('sealed');
});

it('clears triggers with what they received, and has Telegram call no more', async () => {
  // Answers in place of the network, so the call to Telegram can be inspected without being sent.
  const asked = vi.spyOn(outbound, 'orvaneFetch').mockResolvedValue(Response.json({ ok: true }));
  onTestFinished(() => asked.mockRestore());
  const { id } = webhookTriggerRepo.create({
    id: 'T1',
    name: 'Bot',
    provider: 'telegram',
    secret: 'token',
    workflowId: 'W1',
    enabled: true,
    promptTemplate: null,
  });
  const token = `123456:${'x'.repeat(20)}`;
  // The trigger needs a stored bot token, since the call that removes its webhook is made in the
  // name of that bot.
  webhookTriggerRepo.setCredentials(id, encryptSecret(JSON.stringify({ token })));
  const received = [`webhook.security.v1.${id}`, 'webhook.deliveries.v1'];
  for (const key of [...received, 'webhook.publishMode']) settingsRepo.set(key, 'sealed');
  await dataClearingService.clear(['triggers']);
  // Exactly one request is expected, so neither a repeated call nor a different one would pass.
  expect(asked.mock.calls.map(([url]) => url)).toEqual([expect.stringMatching(/\/deleteWebhook$/)]);
  expect(settingsRepo.pick(received)).toEqual({});
  expect(settingsRepo.get('webhook.publishMode')).toBe('sealed');
});

it('empties the other tables when one cannot be, but none when the disk fails', async () => {
  const id = sampleTask([]);
  // Deleting from assistant_messages now fails because no such table exists, while the database as
  // a whole still works.
  getRawDb().exec(`ALTER TABLE assistant_messages RENAME TO elsewhere`);
  expect(await dataClearingService.clear(['tasks', 'assistant'])).toMatchObject({
    failures: ['Assistant conversations was not fully cleared (assistant_messages).'],
  });
  expect(taskRepo.get(id)).toBeNull();

  const kept = sampleTask([]);
  // From here SQLite refuses every write on this connection, which counts as a disk problem and
  // must undo the whole clearing.
  getRawDb().pragma('query_only = 1');
  await expect(dataClearingService.clear(['tasks'])).rejects.toThrow('readonly');
  // The spy starts after the clearing of tasks, which does not touch the scheduler, so the single
  // call belongs to the triggers.
  const recover = vi.spyOn(schedulerService, 'recover');
  await expect(dataClearingService.clear(['triggers'])).rejects.toThrow('readonly');
  // Stopping the triggers stopped the scheduler as well. The schedules are still stored, so it has
  // to start again despite the error.
  expect(recover).toHaveBeenCalledOnce();
  getRawDb().pragma('query_only = 0');
  expect(taskRepo.get(kept)).not.toBeNull();
});
