import { existsSync, mkdirSync, readFileSync, renameSync, rmdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';
import type { SyncStatus } from '#shared/channels/sync';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { startCloudServer } from '../../../tests/peers/cloud/cloud-server';
import { json } from '../../../tests/peers/cloud/area';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';

const folder = useTemporaryDataFolder();
const cloud = await startCloudServer();
vi.stubEnv('ORVANE_API_BASE_URL', cloud.address);
vi.stubEnv('HOME', join(folder, 'home'));
vi.stubEnv('USERPROFILE', join(folder, 'home'));

const { installDevTaskApps } = await import('../bootstrap/demo-analytics/engineering/task-apps');
const { useWorkerPrograms } = await import('../workers/worker-programs.fixture');
const { accountIdentity } = await import('../core/account');
const { eventBus } = await import('../core/event-bus');
const { closeDatabase, getRawDb, initDatabase } = await import('../database/client');
const { apiIntegrationRepo } = await import('../database/repos/api-integration-repo');
const { knowledgeRepo } = await import('../database/repos/knowledge-repo');
const { projectRepo } = await import('../database/repos/project-repo');
const { projectSpecRepo } = await import('../database/repos/project-spec-repo');
const { sealText } = await import('../database/repos/sealed-text');
const { settingsRepo } = await import('../database/repos/settings-repo');
const { workflowRepo } = await import('../database/repos/workflow-repo');
const { vectorIndexService } = await import('../knowledge/vector-index-service');
const { workflowService } = await import('../workflows/workflow-service');
const { autoSyncService } = await import('./auto-sync-service');

useWorkerPrograms(folder, { sync: './sync/entry.ts', knowledge: './knowledge/entry.ts' });

let accounts = 0;
beforeEach(() => {
  const email = `ada${++accounts}@example.org`;
  const account = cloud.accounts.add(email);
  const credential = { code: cloud.accounts.issue(account, 'M1'), machineId: 'M1' };
  accountIdentity.set({ email: 'ada@example.org', displayName: 'Ada', credential });
});
afterEach(() => {
  cloud.intercept = undefined;
  autoSyncService.stop();
  closeDatabase();
});
afterAll(() => {
  vectorIndexService.stop();
  cloud.stop();
  vi.unstubAllEnvs();
});

/** Sits down at another computer of the same account. */
function at(computer: string): void {
  autoSyncService.stop();
  closeDatabase();
  initDatabase({ filePath: join(folder, `${computer}-${accounts}.db`) });
  autoSyncService.start();
}

async function sync(): Promise<SyncStatus> {
  const before = autoSyncService.status().lastSyncedAt;
  autoSyncService.setEnabled(true);
  return vi.waitFor(() => {
    const status = autoSyncService.status();
    expect(status.state).not.toBe('syncing');
    expect(status.lastSyncedAt !== before || status.lastError).toBeTruthy();
    return status;
  });
}

const changes = () => cloud.calls.filter(({ name }) => /sync\/(publish|fetch)$/.test(name)).length;

const save = (id: string, name: string) => {
  const steps = [sampleStep('wait', 'DELAY', { seconds: 1 })];
  const workflow = { ...sampleWorkflow(steps), id, name };
  if (workflowRepo.get(id)) workflowService.update(id, workflow);
  else workflowService.create(workflow);
};
const names = () => workflowRepo.list().map(({ name }) => name);

function storeConnector(key: string, baseUrl = 'https://api.example.org') {
  apiIntegrationRepo.upsert({
    id: 'API1',
    name: 'Shop',
    baseUrl,
    authType: 'bearer',
    authValue: key,
    headers: [{ key: 'X-Api-Key', value: key }],
    endpoints: [{ id: 'E1', name: 'List', method: 'GET', path: '/items' }],
  });
}

test('another computer gets all records without a question, and no secrets', async () => {
  at('a');
  save('W1', 'Invoices');
  workflowRepo.upsert('W2', 'Mirror', '1', true, '{"url":"https://ada:pass@git.example.org/x"}');
  storeConnector('key-of-a');
  knowledgeRepo.createDocument({ id: 'D1', title: 'Rules', source: 'manual' }, [
    { content: 'Be kind.', embedding: [1] },
  ]);
  const root = join(folder, 'shop');
  mkdirSync(join(root, 'specs'), { recursive: true });
  writeFileSync(join(root, 'specs/01-cart.md'), '# Cart');
  const { id: projectId } = projectRepo.create({ name: 'My Shop', workspaceRoot: root });
  projectSpecRepo.create({ projectId, fileName: 'specs/01-cart.md', title: 'Cart', specOrder: 0 });
  expect(await sync()).toMatchObject({ state: 'synced', conflicts: [] });

  at('b');
  // Every computer makes these by itself, and anew in a new version.
  installDevTaskApps();
  await wait(2);
  installDevTaskApps();
  expect(await sync()).toMatchObject({
    state: expect.stringMatching(/synced|pending/),
    conflicts: [],
  });
  expect(names()).toHaveLength(4);
  expect(workflowRepo.get('W2')?.jsonContent).toBe('{"url":"https://git.example.org/x"}');
  expect(workflowRepo.history('W1')).toHaveLength(1);
  expect(knowledgeRepo.documentContent('D1')).toBe('Be kind.');
  expect(knowledgeRepo.getDocument('D1')?.chunkCount).toBe(1);
  expect(apiIntegrationRepo.get('API1')?.authValue).toBeNull();
  expect(JSON.stringify(apiIntegrationRepo.get('API1'))).not.toContain('key-of-a');
  const project = projectRepo.get(projectId);
  expect(project?.workspaceRoot).toBe(join(folder, 'home/projects/my-shop'));
  expect(readFileSync(join(project!.workspaceRoot, 'specs/01-cart.md'), 'utf8')).toBe('# Cart');

  // What arrived is no change: nothing goes back.
  const before = changes();
  await sync();
  at('a');
  await sync();
  expect(changes()).toBe(before);
});

test('the chosen side of a conflict wins on both computers', async () => {
  at('a');
  save('W1', 'First');
  await sync();
  at('b');
  await sync();
  for (const keep of ['local', 'remote'] as const) {
    save('W1', `From b ${keep}`);
    at('a');
    save('W1', `From a ${keep}`);
    await sync();
    at('b');
    expect(await sync()).toMatchObject({ state: 'conflict', conflicts: ['workflows'] });
    expect(names()).toEqual([`From b ${keep}`]);
    await autoSyncService.resolveConflict('workflows', keep);
    const winner = keep === 'local' ? ['From b local'] : ['From a remote'];
    expect(names()).toEqual(winner);
    expect(await sync()).toMatchObject({ conflicts: [] });
    at('a');
    expect(await sync()).toMatchObject({ conflicts: [] });
    expect(names()).toEqual(winner);
    at('b');
  }
});

test('who comes back to a computer finds their work of the other one, or is asked once', async () => {
  const notices: string[] = [];
  const stop = eventBus.on(
    IPC_EVENTS.notification,
    ({ payload }) => void notices.push(payload.body),
  );
  at('a');
  await sync();
  at('b');
  save('W1', 'Made at b');
  await sync();
  at('a');
  await sync();
  at('b');
  save('W1', 'Changed at b');
  await sync();

  // Nothing has been written here, so the next look would be ten minutes away.
  at('a');
  expect(names()).toEqual(['Made at b']);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  autoSyncService.lookAgain();
  await vi.waitFor(() => expect(names()).toEqual(['Changed at b']));
  vi.useRealTimers();

  save('W2', 'Made at a');
  at('b');
  save('W3', 'Made at b');
  await sync();
  at('a');
  await sync();
  await sync();
  expect(notices).toEqual([expect.stringContaining('another computer: Workflows.')]);
  stop();
});

test('a value that another version has sealed stays where it can be read', async () => {
  at('a');
  storeConnector('key');
  const values = () => apiIntegrationRepo.get('API1')?.headers.map(({ value }) => value);
  const headers = JSON.stringify([{ key: 'Sync-Token', value: sealText('mine') }]);
  getRawDb().prepare('UPDATE api_integrations SET headers_json = ?').run(headers);
  expect(values()).toEqual(['mine']);
  await sync();
  at('b');
  await sync();
  expect(values()).not.toContain('mine');
  apiIntegrationRepo.upsert({ ...apiIntegrationRepo.get('API1')!, name: 'New name' });
  await sync();
  at('a');
  await sync();
  expect(apiIntegrationRepo.get('API1')?.name).toBe('New name');
  expect(values()).toEqual(['mine']);
});

test('a computer that was cleared takes nothing from the others unasked', async () => {
  at('a');
  save('W1', 'Invoices');
  await sync();
  at('b');
  await sync();
  workflowRepo.remove('W1');
  expect(await sync()).toMatchObject({ conflicts: ['workflows'] });
  // What is made afterwards is no answer to the question.
  save('W2', 'Letters');
  expect(await sync()).toMatchObject({ conflicts: ['workflows'] });
  workflowRepo.remove('W2');
  await autoSyncService.resolveConflict('workflows', 'local');
  at('a');
  expect(await sync()).toMatchObject({ conflicts: ['workflows'] });
  expect(names()).toEqual(['Invoices']);
});

test('records keep what belongs to their computer while others change them', async () => {
  at('a');
  storeConnector('key-of-a');
  const root = join(folder, 'site');
  mkdirSync(join(root, 'specs'), { recursive: true });
  writeFileSync(join(root, 'specs/01-home.md'), '# Home');
  writeFileSync(join(root, 'specs/02-big.md'), 'x'.repeat(600_000));
  const { id } = projectRepo.create({ name: 'Site', workspaceRoot: root });
  const home = { projectId: id, fileName: 'specs/01-home.md', title: 'Home', specOrder: 0 };
  const spec = projectSpecRepo.create(home);
  const big = projectSpecRepo.create({ ...home, fileName: 'specs/02-big.md', title: 'Big' });
  await sync();

  at('b');
  await sync();
  expect(projectSpecRepo.get(big.id)).toBeNull();
  apiIntegrationRepo.upsert({ ...apiIntegrationRepo.get('API1')!, authValue: 'key-of-b' });
  projectSpecRepo.update(spec.id, { status: 'done', builtHash: 'built', builtAt: '2027' });
  projectSpecRepo.update(spec.id, { title: 'Start' });
  const path = join(projectRepo.get(id)!.workspaceRoot, 'specs/01-home.md');
  writeFileSync(path, '# Start');
  await sync();

  at('a');
  await sync();
  expect(apiIntegrationRepo.get('API1')).toMatchObject({
    authValue: 'key-of-a',
    headers: [{ key: 'X-Api-Key', value: 'key-of-a' }],
  });
  expect(projectSpecRepo.get(spec.id)).toMatchObject({ title: 'Start', status: 'queued' });
  expect(projectSpecRepo.get(big.id)).not.toBeNull();
  expect(readFileSync(join(root, 'specs/01-home.md'), 'utf8')).toBe('# Start');
  storeConnector('key-of-a', 'https://elsewhere.example.org');
  projectSpecRepo.remove(spec.id);
  writeFileSync(join(root, 'specs/03-new.md'), '# New');
  projectSpecRepo.create({ ...home, fileName: 'specs/03-new.md', title: 'New' });
  await sync();

  at('b');
  // Orvane had ended before it wrote a file that belongs to records which came.
  const late = join(projectRepo.get(id)!.workspaceRoot, 'specs/04-late.md');
  const file = { projectId: id, fileName: 'specs/04-late.md', before: null, text: '# Late' };
  const blocked = join(late, '../05-blocked.md');
  mkdirSync(blocked);
  const files = [{ ...file, fileName: 'specs/05-blocked.md' }, file];
  settingsRepo.set('sync.arrivingFiles.v1', JSON.stringify(files));
  expect(await sync()).toMatchObject({ state: 'failed' });
  expect(readFileSync(late, 'utf8')).toBe('# Late');
  // What can't be written holds up no other collection.
  expect(apiIntegrationRepo.get('API1')?.baseUrl).toBe('https://elsewhere.example.org');
  rmdirSync(blocked);
  await sync();
  expect(readFileSync(blocked, 'utf8')).toBe('# Late');
  // The key was for the address of before.
  expect(apiIntegrationRepo.get('API1')?.authValue).toBeNull();
  expect(existsSync(path)).toBe(false);
  expect(projectSpecRepo.listByProject(id).map(({ title }) => title)).toEqual(['New']);

  // The drive of this project is away.
  at('a');
  renameSync(root, `${root}-away`);
  expect(await sync()).toMatchObject({ state: 'failed' });
  at('b');
  await sync();
  writeFileSync(join(projectRepo.get(id)!.workspaceRoot, 'specs/03-new.md'), '# Newer');
  expect(await sync()).toMatchObject({ lastError: null });
  at('a');
  expect(await sync()).toMatchObject({ state: 'failed' });
  renameSync(`${root}-away`, root);
  expect(await sync()).toMatchObject({ state: 'synced', conflicts: [] });
  expect(readFileSync(join(root, 'specs/03-new.md'), 'utf8')).toBe('# Newer');
});

/** The service does what it is asked, and nobody hears of it. */
function loseAnswer(meanwhile = () => {}): void {
  cloud.intercept = async (call) => {
    if (!call.name.endsWith('/publish')) return undefined;
    cloud.intercept = undefined;
    meanwhile();
    await cloud.sync.routes['POST /api/v1/desktop/sync/publish'](call);
    return 'break';
  };
}

test('what is written while a copy travels is no less a change', async () => {
  at('a');
  save('W1', 'One');
  loseAnswer(() => save('W2', 'Written meanwhile'));
  expect(await sync()).toMatchObject({ state: 'offline' });
  expect(await sync()).toMatchObject({ conflicts: [], lastError: null });
  save('W1', 'Two');
  loseAnswer();
  await sync();
  await sync();

  at('b');
  await sync();
  save('W1', 'Three');
  await sync();
  at('a');
  expect(await sync()).toMatchObject({ conflicts: [] });
  expect(names().sort()).toEqual(['Three', 'Written meanwhile']);

  save('W1', 'Four');
  await sync();
  at('b');
  cloud.intercept = (call) => {
    if (call.name.endsWith('/fetch')) save('W3', 'Written here');
    return undefined;
  };
  await sync();
  cloud.intercept = undefined;
  expect(names().sort()).toEqual(['Three', 'Written here', 'Written meanwhile']);
  expect(await sync()).toMatchObject({ conflicts: ['workflows'] });
});

test('a copy that was on its way when its records were cleared is asked about', async () => {
  at('a');
  for (const round of ['first', 'next']) {
    save('W1', round);
    const sent = new Promise<void>((resolve) =>
      loseAnswer(() => {
        autoSyncService.beforeClearing(['workflows']);
        workflowRepo.remove('W1');
        save('W2', `After the ${round}`);
        resolve();
      }),
    );
    autoSyncService.setEnabled(true);
    await sent;
    expect(await sync()).toMatchObject({ conflicts: ['workflows'] });
    await autoSyncService.resolveConflict('workflows', 'local');
  }
});

test('a removed copy does not come back from another computer', async () => {
  at('a');
  save('W1', 'One');
  await sync();
  at('b');
  await sync();
  at('a');
  expect(await autoSyncService.forgetRemote()).toMatchObject({ state: 'off', enabled: false });
  at('b');
  expect(await sync()).toMatchObject({
    state: 'off',
    enabled: false,
    lastError: expect.stringContaining('removed'),
  });
  expect(names()).toEqual(['One']);
  expect(
    cloud.sync.copiesOf(cloud.accounts.add(`ada${accounts}@example.org`)).collections.size,
  ).toBe(0);
  // The next copy has another key.
  expect(await sync()).toMatchObject({ lastError: null });
  at('a');
  expect(await sync()).toMatchObject({ conflicts: [], lastError: null });
});

test('only a table that is missing is empty, and a large collection goes in parts', async () => {
  at('a');
  const noise = Array.from({ length: 150_000 }, () => crypto.randomUUID()).join('');
  knowledgeRepo.createDocument({ id: 'D1', title: 'Long', source: 'manual' }, [{ content: noise }]);
  save('W1', 'One');
  getRawDb().exec('ALTER TABLE app_categories RENAME TO elsewhere');
  expect(await sync()).toMatchObject({ lastError: null });
  at('b');
  await sync();
  expect(knowledgeRepo.documentContent('D1')).toBe(noise);

  at('a');
  storeConnector('key');
  getRawDb().exec(`UPDATE api_integrations SET headers_json = '{'`);
  save('W1', 'Two');
  expect(await sync()).toMatchObject({ state: 'failed' });
  at('b');
  const plain = { payloadBase64: btoa('{"version":1,"tables":{}}'), contentHash: 'another' };
  cloud.intercept = ({ name }) =>
    name.endsWith('/fetch') ? json({ success: true, data: plain }) : undefined;
  expect(await sync()).toMatchObject({ lastError: expect.stringContaining('intact') });
  expect(names()).toEqual(['One']);
  cloud.intercept = undefined;
  await sync();
  expect(names()).toEqual(['Two']);
  const manifest = (reply: object, status?: number) => {
    cloud.intercept = ({ name }) => (name.endsWith('/manifest') ? json(reply, status) : undefined);
  };
  manifest({ success: false, message: 'Busy.' }, 503);
  expect(await sync()).toMatchObject({ state: 'failed', lastError: 'Busy. [503]' });
  // Copies that can't be read have not been removed.
  manifest({ success: true, data: [{ collection: 'workflows', revision: 'r2' }] });
  expect(await sync()).toMatchObject({
    enabled: true,
    lastError: expect.stringContaining('does not understand'),
  });
});
