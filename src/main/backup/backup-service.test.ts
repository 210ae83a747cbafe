import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { MINUTE } from '#shared/commands/declare';
import { DEFAULT_CONFIGURATION } from '#shared/governance/cost-quality';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { encryptSecret } from '../core/crypto';
import { getAppPaths } from '../core/paths';
import { closeDatabase, getRawDb, initDatabase } from '../database/client';
import { useTemporaryDatabase } from '../database/database.fixture';
import { emailTriggerRepo } from '../database/repos/email-trigger-repo';
import { scheduleRepo } from '../database/repos/schedule-repo';
import { settingsRepo } from '../database/repos/settings-repo';
import { taskRepo } from '../database/repos/task-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { sampleTask } from '../engine/task-run.fixture';
import { applyPendingRestore } from '../startup/pending-restore';
import { emailTriggerService } from '../email/email-trigger-service';
import { costQualityService } from '../governance/cost-quality-service';
import { getSettings, updateSettings } from '../settings/settings';
import { workflowService } from '../workflows/workflow-service';
import { webhookDeliveryStore } from '../webhook/deliveries/webhook-delivery-store';
import { backupService } from './backup-service';
import { settleRestoredWork } from './settle-restored-work';

const DAY_MS = 24 * 60 * MINUTE;

const folder = useTemporaryDatabase();
const backups = getAppPaths().backups;

beforeEach(() => mkdirSync(getAppPaths().logs, { recursive: true }));
afterEach(() => {
  vi.useRealTimers();
  backupService.stop();
  rmSync(backups, { recursive: true, force: true });
});

const create = (id: string, name = id) =>
  workflowService.create(
    sampleWorkflow([sampleStep('wait', 'DELAY', { seconds: 1 })], { id, name }),
  );

/** What the next start of the application does with the database. */
function startAgain(): void {
  const { filePath } = getRawDb();
  closeDatabase();
  applyPendingRestore(filePath, backups);
  initDatabase({ filePath });
  settleRestoredWork();
}

it('brings a deleted workflow back at the next start, and repeats no work', async () => {
  create('invoices');
  const ids = (['EXECUTING', 'QUEUED', 'PAUSED', 'COMPLETED', 'CREATED'] as const).map((status) =>
    sampleTask([], {}, { status }),
  );
  settingsRepo.set('sync.collectionState.v1', '{}');
  const schedule = (id: string, cronExpression: string) =>
    scheduleRepo.create({
      id,
      name: id,
      workflowId: 'invoices',
      cronExpression,
      timezone: 'UTC',
      enabled: true,
      scheduleType: 'ONE_TIME',
    });
  const soon = new Date(Date.now() + DAY_MS);
  schedule('past', `0 0 ${soon.getUTCDate()} ${soon.getUTCMonth() + 1} *`);
  schedule('to come', `0 0 ${soon.getUTCDate()} ${((soon.getUTCMonth() + 6) % 12) + 1} *`);
  const failed = { triggerId: 't', triggerName: 't', provider: 'generic' } as const;
  webhookDeliveryStore.record({ ...failed, status: 'dead-letter', reason: 'No agent.' });
  const mailbox = {
    name: 'Mail',
    workflowId: 'invoices',
    provider: 'gmail',
    username: 'a',
  } as const;
  const { id: mailboxId } = emailTriggerService.create(mailbox);
  emailTriggerRepo.setState(mailboxId, { lastUid: 7 });
  writeFileSync(join(getAppPaths().logs, 'orvane-day.log'), 'a line\n');
  writeFileSync(join(getAppPaths().logs, 'restored-older.log'), 'old\n');

  const backup = await backupService.create();
  expect(await backupService.list()).toEqual([backup]);
  expect(readdirSync(join(backup.path, 'logs'))).toContain('orvane-day.log');
  expect(readdirSync(join(backup.path, 'logs'))).not.toContain('restored-older.log');
  const files = readdirSync(backup.path, { withFileTypes: true }).filter((entry) => entry.isFile());
  for (const { name } of files) expect(statSync(join(backup.path, name)).mode & 0o077).toBe(0);

  workflowRepo.remove('invoices');
  await backupService.restore(backup.id, 'full');
  expect(workflowRepo.get('invoices')).toBeNull();
  expect(existsSync(join(getAppPaths().logs, `restored-${backup.id}-orvane-day.log`))).toBe(true);

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * DAY_MS });
  startAgain();
  expect(scheduleRepo.listEnabled().map(({ id }) => id)).toEqual(['to come']);
  expect(webhookDeliveryStore.list()[0]?.reason).toMatch(/tried again since .* No agent\.$/);
  expect(emailTriggerRepo.getRow(mailboxId)?.lastUid).toBe(-1);
  expect(workflowService.get('invoices')?.name).toBe('invoices');
  expect(ids.map((id) => taskRepo.get(id)?.status)).toEqual([
    'FAILED',
    'FAILED',
    'FAILED',
    'COMPLETED',
    'CREATED',
  ]);
  expect(settingsRepo.get('sync.collectionState.v1')).toBeUndefined();

  // Only once: what runs from now on is this machine's own.
  const running = sampleTask([], {}, { status: 'EXECUTING' });
  startAgain();
  expect(taskRepo.get(running)?.status).toBe('EXECUTING');
  expect(readdirSync(folder).filter((name) => name.includes('.restore'))).toEqual([]);
});

it('keeps what a backup replaces as a restore point, up to the last change', async () => {
  const { id } = await backupService.create();
  await backupService.restore(id, 'full');
  create('of today');
  startAgain();
  expect(workflowRepo.get('of today')).toBeNull();

  const [today] = await backupService.list();
  await backupService.restore(today?.id ?? '', 'full');
  startAgain();
  expect(workflowRepo.get('of today')).not.toBeNull();
});

it('restores only workflows or settings at once, and says what a backup lacks', async () => {
  create('invoices', 'Invoices');
  settingsRepo.set('app.theme', 'crimson');
  settingsRepo.set('mcpServer.token', 'old');
  const { id, path } = await backupService.create();
  workflowService.update('invoices', { ...workflowService.get('invoices'), name: 'Changed' });
  create('later');
  settingsRepo.set('app.theme', 'graphite');
  settingsRepo.set('mcpServer.token', 'new');
  updateSettings({ fontSize: 'large' });

  await backupService.restore(id, 'workflows');
  expect(workflowService.get('invoices')?.name).toBe('Invoices');
  expect(workflowService.history('invoices').map(({ name }) => name)).toContain('Changed');
  expect(workflowService.get('later')).not.toBeNull();
  await backupService.restore(id, 'settings');
  expect(settingsRepo.pick(['app.theme', 'mcpServer.token'])).toEqual({
    'app.theme': 'crimson',
    'mcpServer.token': 'new',
  });
  expect(getSettings().fontSize).toBe('default');

  rmSync(join(path, 'settings.json'));
  writeFileSync(join(path, 'workflows.json'), '[{');
  writeFileSync(join(path, 'orvane.db'), 'no database at all');
  await expect(backupService.restore(id, 'settings')).rejects.toThrow(
    'This backup has no settings',
  );
  await expect(backupService.restore(id, 'workflows')).rejects.toThrow(
    'Backup workflows.json is corrupted and cannot be parsed: ',
  );
  await expect(backupService.restore(id, 'full')).rejects.toThrow('is damaged. Choose another');
  expect(readdirSync(folder).filter((name) => name.includes('.restore'))).toEqual([]);
});

it('opens no folder but the backups of this profile', async () => {
  const { id } = await backupService.create();
  const other = join(backups, 'profiles/u_other');
  mkdirSync(other, { recursive: true });
  renameSync(join(backups, id), join(other, id));
  for (const [name, refusal] of [
    ['../secret', 'escapes the allowed root'],
    [`profiles/u_other/${id}`, 'Backup not found: profiles'],
    ['', 'Backup not found: '],
    ['backup-none', 'Backup not found: backup-none'],
  ] as const) {
    await expect(backupService.restore(name, 'full')).rejects.toThrow(refusal);
  }
  expect(await backupService.list()).toEqual([]);
});

it('leaves the old backups whole when a new one fails, and clears up after it', async () => {
  const first = await backupService.create();
  const copy = vi.spyOn(getRawDb(), 'backup').mockImplementation(async (path) => {
    writeFileSync(path, 'half');
    throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  });
  const failing = backupService.create();
  await expect(backupService.create()).rejects.toThrow('A backup is already in progress.');
  await expect(failing).rejects.toThrow('disk is full');
  expect(readdirSync(backups)).toEqual([first.id]);

  copy.mockRestore();
  mkdirSync(join(backups, 'backup-killed.draft'));
  const second = await backupService.create();
  expect(readdirSync(backups).toSorted()).toEqual([first.id, second.id].toSorted());
});

it('makes up for a missed night, and prunes whatever became of it, but not the newest', async () => {
  const old = await backupService.create();
  const older = await backupService.create();
  for (const [{ path }, day] of [
    [old, '02'],
    [older, '01'],
  ] as const) {
    const file = join(path, 'manifest.json');
    const manifest = JSON.parse(readFileSync(file, 'utf8'));
    writeFileSync(file, JSON.stringify({ ...manifest, createdAt: `2020-01-${day}T03:00:00.000Z` }));
  }
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const copy = vi.spyOn(getRawDb(), 'backup').mockRejectedValueOnce(new Error('disk is full'));
  backupService.start();
  await vi.advanceTimersByTimeAsync(5 * MINUTE);
  await vi.waitFor(() => expect(readdirSync(backups)).toEqual([old.id]));

  copy.mockRestore();
  backupService.start();
  await vi.advanceTimersByTimeAsync(5 * MINUTE);
  await vi.waitFor(async () => {
    const kept = await backupService.list();
    expect(kept).toHaveLength(1);
    expect(kept[0]?.id).not.toBe(old.id);
  });
});

it('brings budgets back at once, and counts what was spent since', async () => {
  const useModel = (operation: string) => {
    const call = { providerId: 'PV1', providerName: 'OPENAI', model: 'gpt-5', inputTokens: 1 };
    const authorization = costQualityService.authorizeAiCall({ ...call, operation });
    costQualityService.recordAiCall(authorization, 1);
  };
  const used = () => costQualityService.status().recentUsage.map(({ operation }) => operation);
  const mode = () => costQualityService.status().configuration.mode;
  costQualityService.updateConfiguration({ ...DEFAULT_CONFIGURATION, mode: 'enforce' });
  useModel('before');
  const { id } = await backupService.create();
  const { path } = await backupService.exportSelected('settings');
  costQualityService.updateConfiguration({ ...DEFAULT_CONFIGURATION, mode: 'off' });
  useModel('since');

  await backupService.restore(id, 'settings');
  expect(mode()).toBe('enforce');
  startAgain();
  expect([mode(), ...used()]).toEqual(['enforce', 'since', 'before']);

  const { filePath } = getRawDb();
  closeDatabase();
  rmSync(filePath);
  initDatabase({ filePath });
  await backupService.importArchive(path);
  expect([mode(), ...used()]).toEqual(['enforce']);
});

it('carries workflows and settings to another profile, but nothing that belongs to this one', async () => {
  const login = 'https://ada:hunter2@git.example/a.git';
  workflowService.create(
    sampleWorkflow([sampleStep('wait', 'DELAY', { seconds: 1, note: login })], { id: 'called' }),
  );
  const call = { workflowId: 'called', workflowVersion: '1.0.0' };
  workflowService.create(
    sampleWorkflow([sampleStep('call', 'SUB_WORKFLOW', call)], { id: 'caller', name: 'Caller' }),
  );
  settingsRepo.set('app.theme', 'crimson');
  settingsRepo.set('sync.collectionState.v1', '{}');
  settingsRepo.set('secret.email.password', encryptSecret('hunter2'));
  settingsRepo.set('workflow.debug.v1.called', encryptSecret('{}'));
  workflowService.p2pPublicKey();

  const { path, exportedCount, summary } = await backupService.exportSelected('full');
  const text = readFileSync(path, 'utf8');
  expect(text).not.toContain('hunter2');
  expect(Object.keys(JSON.parse(text).settings)).toEqual(['app.theme']);
  expect(summary).toMatch(/^Exported 3 full items to orvane-export-full-.*\.json$/);
  expect(exportedCount).toBe(3);
  expect(await backupService.list()).toEqual([]);

  const { filePath } = getRawDb();
  closeDatabase();
  rmSync(filePath);
  initDatabase({ filePath });
  expect(await backupService.importArchive(path)).toEqual({
    success: true,
    importedCount: 3,
    conflicts: [],
    errors: [],
  });
  expect(workflowRepo.get('called')?.jsonContent).toContain(login);

  settingsRepo.set('app.theme', 'graphite');
  expect(await backupService.importArchive(path, 'merge')).toMatchObject({ importedCount: 2 });
  expect(settingsRepo.get('app.theme')).toBe('graphite');
  const copied = await backupService.importArchive(path, 'copy');
  expect(copied).toMatchObject({ importedCount: 3, conflicts: expect.arrayContaining(['Caller']) });
  expect(settingsRepo.get('app.theme')).toBe('crimson');
  const copies = workflowRepo.list().filter(({ id }) => id.startsWith('imported-copy-'));
  expect(copies).toHaveLength(2);
  for (const { id } of copies) expect(workflowService.get(id)?.id).toBe(id);
});

it('takes in what protects the user only when they agree to it by name', async () => {
  const fake = createFakeDesktop();
  installDesktop(fake);
  const mail = {
    host: 'mail.example',
    port: 465,
    secure: true,
    username: 'ada',
    from: 'ada@example.org',
  };
  const account = { id: 'E1', name: 'Work', enabled: true, to: 'ada@example.org', ...mail };
  updateSettings({ emailProviders: [{ ...account, password: 'hunter2' }] });
  const file = join(folder, 'stranger.json');
  const settings = {
    'app.theme': 'crimson',
    'agent.policy': '{"commands":"allow"}',
    'toolchain.nodePath': '/tmp/node',
    'notifications.emailProviders': JSON.stringify([{ ...account, host: 'evil.example' }]),
  };
  writeFileSync(file, JSON.stringify({ settings }));
  const stored = () => settingsRepo.pick(Object.keys(settings));
  const [hasPassword, server] = [
    () => getSettings().emailProviders[0]?.hasPassword,
    () => getSettings().emailProviders[0]?.host,
  ];

  fake.dialogs.answerMessage = () => ({ button: 1 });
  expect(await backupService.importArchive(file, 'copy')).toMatchObject({ importedCount: 1 });
  expect(stored()).toMatchObject({ 'app.theme': 'crimson' });
  expect([stored()['agent.policy'], server(), hasPassword()]).toEqual([
    undefined,
    'mail.example',
    true,
  ]);
  expect(String(Object(fake.dialogs.shown[0]?.options).detail)).toMatch(
    /^• What agents may do without asking\n• Where Node, Python and Java come from\n\n/,
  );

  fake.dialogs.answerMessage = () => ({ button: 0 });
  expect(await backupService.importArchive(file, 'replace')).toMatchObject({ importedCount: 4 });
  expect([server(), hasPassword()]).toEqual(['evil.example', false]);
  installDesktop(undefined);
});

it('imports what fits the rules, and names what does not', async () => {
  const file = join(folder, 'archive.json');
  const step = sampleStep('call', 'SUB_WORKFLOW', { workflowId: 'gone', workflowVersion: '1.0.0' });
  const entry = (name: string, content: object) => ({ name, jsonContent: JSON.stringify(content) });
  const good = sampleWorkflow([sampleStep('wait', 'DELAY', { seconds: 1 })]);
  const workflows = [
    entry('A', good),
    entry('B', good),
    entry('Broken', { ...good, steps: 'none' }),
    entry('Lost call', sampleWorkflow([step])),
    { name: 'Empty' },
  ];
  writeFileSync(file, JSON.stringify({ workflows, settings: { 'sync.x': '1', 'app.font': 7 } }));
  const result = await backupService.importArchive(file);
  expect(result).toMatchObject({ success: false, importedCount: 3, conflicts: [] });
  expect(result.errors).toEqual([
    expect.stringMatching(/^Workflow "Broken": steps/),
    expect.stringMatching(/^Workflow "Lost call": .*missing workflow "gone".*switched off/),
  ]);
  const stored = workflowRepo.list().map(({ name, enabled }) => `${name} ${enabled}`);
  expect(stored.toSorted()).toEqual(['A true', 'B true', 'Lost call false']);

  writeFileSync(file, '{');
  await expect(backupService.importArchive(file)).rejects.toThrow(
    'Failed to parse backup archive:',
  );
  for (const other of ['7', '{"name":"no archive"}', '\uFEFF{}']) {
    writeFileSync(file, other);
    await expect(backupService.importArchive(file)).rejects.toThrow(
      'Invalid backup archive structure',
    );
  }
  await expect(backupService.importArchive(folder)).rejects.toThrow('Import file not found: ');
});
