/*
 * Runs the marketplace service against a local cloud server, a database of its own and a fake
 * desktop whose message dialogs answer with a preset button. Tests either publish through the
 * service or put items straight into the server's catalogue, then install them and look at what
 * was stored, which requests arrived and which dialogs appeared. The server, the signed-in
 * account, the preset button and the clock are shared state that the hooks renew or reset around
 * each test. A test that overrides the server's answers or the button halfway has to set it back
 * before it relies on the normal course again.
 */
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';

import { minimalManifest } from '#shared/connectors/manifest/manifest.fixture';
import type { MarketplaceItemType } from '#shared/records/marketplace';
import { removedKeys } from '#shared/redaction/typed-keys';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { json } from '../../../tests/peers/cloud/area';
import { type CloudServer, startCloudServer } from '../../../tests/peers/cloud/cloud-server';
import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { appService } from '../apps/app-service';
import { templateService } from '../apps/templates/template-service';
import { accountIdentity } from '../core/account';
import { sha256 } from '../core/crypto';
import { eventBus } from '../core/event-bus';
import { dashboardService } from '../dashboards/dashboard-service';
import { useTemporaryDatabase } from '../database/database.fixture';
import { secretsRepo } from '../database/repos/secrets-repo';
import { settingsRepo } from '../database/repos/settings-repo';
import {
  installationReceiptForResource,
  readInstallationReceipts,
  saveInstallationReceipts,
} from '../records/installation-receipts';
import { workflowService } from '../workflows/workflow-service';
import { marketplaceService } from './marketplace-service';
import { packageVersion } from './publish-item';
import { checkForMarketplaceUpdates, checkInterval } from './update-checks';

useTemporaryDatabase();
const fake = createFakeDesktop();
installDesktop(fake);

let cloud: CloudServer;

/**
 * The code is issued for machine M1 and the credential names the same machine, so the two have to
 * change together. Tests that don't call this run signed out.
 */
const signIn = (email = 'ada@example.org') => {
  const account = cloud.accounts.add(email);
  const code = cloud.accounts.issue(account, 'M1');
  accountIdentity.set({ ...account, credential: { code, machineId: 'M1' } });
};
const install = (itemId: string) => marketplaceService.install(itemId, '1.9.9');
/**
 * Compares only the end of the recorded name, so `/items` finds requests for the list but not a
 * download below `/items/`.
 */
const callsTo = (end: string) => cloud.calls.filter(({ name }) => name.endsWith(end));
/**
 * Button 0 goes ahead and button 1 declines. The answer holds for every later dialog until the
 * next call, so a dialog that nobody expected is accepted silently unless the test also looks at
 * `shown`.
 */
const agree = (button: number) => {
  fake.dialogs.answerMessage = () => ({ button });
};

beforeEach(async () => {
  cloud = await startCloudServer();
  vi.stubEnv('ORVANE_API_BASE_URL', `${cloud.address}/api`);
  // The fake desktop is created once for the file, so its list is emptied in place; otherwise
  // dialogs of an earlier test would be counted here.
  fake.dialogs.shown.length = 0;
  agree(0);
});
afterEach(() => {
  cloud.stop();
  accountIdentity.set(undefined);
  // Done here and not at the end of the test that fakes the date, so that the clock is also
  // restored when that test fails halfway.
  vi.useRealTimers();
});
afterAll(() => {
  installDesktop(undefined);
  vi.unstubAllEnvs();
});

/**
 * The given inputs are spread last, so they can replace the duration. A `templateId` among them
 * makes the workflow depend on a template, which then travels in its package.
 */
const waits = (inputs = {}) => sampleStep('wait', 'DELAY', { duration: 1, ...inputs });
/**
 * Gives JSON text because that is the form of a package; tests that store the template locally
 * parse it first.
 */
const letter = (content = 'Dear') =>
  JSON.stringify({ name: 'Letter', template: { format: 'text', content } });
const dashboard = (name = 'Sales') => JSON.stringify({ dashboard: { name } });

// Each `hunter` value sits in another kind of place: a query parameter, JSON text in a body, an
// input of its own, JSON text in headers, an authentication object, and variables both flat and
// nested. Because they share a prefix, one search shows whether any of them got through.
test('publishes a workflow without the keys that were typed into it, and names them', () => {
  const request = sampleStep('get', 'HTTP_REQUEST', {
    url: 'https://a.example/x?api_key=hunter1&page=2&token={{ secrets.T }}',
    body: '{ "client_secret": "hunter2", "maxTokens": "5", "id": {{ input.id }} }',
    authToken: 'hunter3',
    outputKey: 'answer',
  });
  const tool = sampleStep('tool', 'MCP_TOOL', {
    connectorId: 'C',
    toolName: 't',
    headers: '{"X-Api-Key":"hunter4","Accept":"text/html"}',
    authentication: '{"type":"header","name":"X-Login","value":"hunter5"}',
  });
  const variables = { shopPassword: 'hunter6', region: 'EU', shop: { apiKey: 'hunter7' } };
  const workflow = { ...sampleWorkflow([request, tool]), variables };
  const payload = marketplaceService.workflowPayload(workflowService.create(workflow).id);
  expect(payload).not.toContain('hunter');
  // These must survive the removal although some look like keys: a reference to a stored secret,
  // which isn't the secret itself, `maxTokens`, the value of `outputKey`, and the header name
  // beside a removed login. The quotes of `maxTokens` are escaped because the body is a string
  // inside the JSON.
  for (const kept of [
    'page=2&token={{ secrets.T }}',
    '\\"maxTokens\\": \\"5\\"',
    '"answer"',
    'X-Login',
  ]) {
    expect(payload).toContain(kept);
  }
  // The names are read back from the published text alone. The default sort compares code units,
  // which is why `X-Api-Key` comes first and `authToken` stands before `authentication`.
  expect(removedKeys(payload).toSorted()).toEqual([
    'X-Api-Key',
    'apiKey',
    'api_key',
    'authToken',
    'authentication',
    'client_secret',
    'shopPassword',
  ]);
});

/** One resource of each type, with its package. */
const RESOURCES: Record<MarketplaceItemType, () => [string, string]> = {
  // The delay step pulls in the template, so this package holds more than one resource. The bearer
  // value is there for the test below, which expects `hunter22` to be gone from the package.
  WORKFLOW() {
    const { id: templateId } = templateService.save(JSON.parse(letter()));
    const headers = [{ key: 'Authorization', value: 'Bearer hunter22' }];
    const request = sampleStep('get', 'HTTP_REQUEST', { url: 'https://a.example', headers });
    const { id } = workflowService.create(sampleWorkflow([waits({ templateId }), request]));
    return [id, marketplaceService.workflowPayload(id)];
  },
  APP() {
    const { id: workflowId } = workflowService.create(sampleWorkflow([waits()]));
    const { id } = appService.save({ name: 'Offers', workflowId });
    return [id, marketplaceService.appPayload(id)];
  },
  TEMPLATE: () => [templateService.save(JSON.parse(letter())).id, letter()],
  // No connector is stored under this id. That is enough for submitting, which uses the resource
  // id only for its own notes and takes the package as it is given.
  CONNECTOR: () => ['published elsewhere', JSON.stringify(minimalManifest)],
  DASHBOARD: () => [dashboardService.upsert({ name: 'Sales', definition: {} }).id, dashboard()],
};

test.each(Object.entries(RESOURCES))(
  'a published %s can be installed, unless a byte of it has changed',
  async (key, make) => {
    const type = key as MarketplaceItemType;
    const [resourceId, productContentJson] = make();
    expect(productContentJson).not.toContain('hunter22');
    const item = { name: 'Mine', description: 'Useful', type, price: 5, productContentJson };
    // The sign-in check comes before the request, so this refused attempt never reaches the
    // server, and the first recorded `/submit` below is the one that succeeded.
    await expect(marketplaceService.submit({ ...item, resourceId })).rejects.toThrow('Sign in to');
    signIn();
    const { itemId } = await marketplaceService.submit({ ...item, resourceId });
    // The price of 5 that was handed in goes out as 0, and `allowFork` is filled in because the
    // item doesn't mention it.
    expect(callsTo('/submit')[0]?.body).toMatchObject({ price: 0, allowFork: true });
    expect(await marketplaceService.publicationInfo(resourceId, type)).toEqual({
      itemId,
      lastPublishedVersion: type === 'CONNECTOR' ? minimalManifest.version : '1.0.0',
    });

    // The checksum belongs to the untouched content, while `replace` with a string alters only the
    // first `a`. The expected message is about integrity and not about form, so a checksum in
    // upper case counts as well formed.
    const contentSha256 = sha256(productContentJson).toUpperCase();
    const changed = productContentJson.replace('a', 'b');
    cloud.intercept = () => json({ itemId, type, productContentJson: changed, contentSha256 });
    await expect(install(itemId)).rejects.toThrow('integrity verification failed');
    expect(readInstallationReceipts()).toEqual([]);
    cloud.intercept = undefined;

    // Both calls start before either has finished, so the second gets the promise of the first.
    // `toBe` checks that it is the very same object, and the single pair of events below confirms
    // that only one installation ran.
    const [first, second] = await Promise.all([install(itemId), install(itemId)]);
    expect(second).toBe(first);
    expect(first).toEqual({ type, id: expect.any(String), version: '1.0.0' });
    // The publisher installs their own item here and gets a separate copy; the resource it was
    // made from keeps its id.
    expect(first.id).not.toBe(resourceId);
    const states = cloud.marketplace.events.map(({ status }) => status);
    expect(states).toEqual(['STARTED', 'SUCCEEDED']);
    const { content } = await marketplaceService.items();
    expect(content).toMatchObject([{ installed: true, updateAvailable: false }]);
    // The running installation has been forgotten by now, so this call starts anew and recognises
    // the item from its receipt.
    expect(await install(itemId)).toMatchObject({ id: first.id, alreadyInstalled: true });
  },
);

// Covers both answers to the question in turn: declining leaves no workflow behind, and accepting
// afterwards installs the same item.
test('asks about what an item can do, and stores nothing when the user declines', async () => {
  const steps = [
    sampleStep('get', 'HTTP_REQUEST', { url: 'https://a.example' }),
    sampleStep('push', 'GIT_PUSH'),
    ...['a', 'b'].map((id) => sampleStep(id, 'AI_TRANSFORM', { prompt: 'x', outputKey: id })),
  ];
  const productContentJson = JSON.stringify(sampleWorkflow(steps));
  // Only `token` gets a value further down. With `host` still lacking, the result has to say that
  // the secrets aren't configured.
  const requiredSecrets = ['token', 'host'];
  const { id } = cloud.marketplace.add({
    name: 'Push',
    type: 'WORKFLOW',
    productContentJson,
    requiredSecrets,
  });
  agree(1);
  await expect(install(id)).rejects.toMatchObject({ code: 'INSTALLATION_CANCELLED' });
  expect(workflowService.list()).toEqual([]);
  // Four steps lead to three lines, because the two AI steps need the same permission and it is
  // named once.
  expect(fake.dialogs.shown).toMatchObject([
    {
      options: {
        detail: [
          'If you run it, it can:',
          '• make network requests',
          '• push Git changes',
          '• send workflow data to configured AI providers',
          '',
          'Install only if you trust the publisher and understand the workflow.',
        ].join('\n'),
      },
    },
  ]);
  agree(0);
  secretsRepo.set('token', 'known');
  expect(await install(id)).toMatchObject({ secretsConfigured: false, requiredSecrets });
  // Nobody is signed in here, and the successful installation leaves no event, unlike the one of a
  // signed-in user above.
  expect(cloud.marketplace.events).toEqual([]);
});

test('a package names all that it can do before it is installed', async () => {
  const tool = (id: string, connectorId: string, toolName: string, inputs = {}) =>
    sampleStep(id, 'MCP_TOOL', { connectorId, toolName, outputKey: id, ...inputs });
  // The reference to `SHOP_KEY` is buried in JSON text inside an input, and the dialog must still
  // name that secret. The steps also differ in how they spell connector and tool names, with
  // spaces, dots, dashes and underscores.
  const steps = [
    tool('files', 'Files', 'delete_folder', { confirmDestructive: 'true' }),
    tool('pages', 'orvane.git', 'publish-github-pages'),
    tool('note', 'workspace files & git', 'write-workspace-file', {
      arguments: '{"path":"a","content":"{{ secrets.SHOP_KEY }}"}',
    }),
    sampleStep('drop', 'DATABASE_SQL', { connectionId: 'c', sql: 'DROP TABLE orders' }),
  ];
  // Each source stands for another way to reach data. The query on `settings` counts as reading
  // the app's own database, and the address with a filter in it as sending the user's choice to
  // that host. The internal source adds no line of its own.
  const widgets = [
    { sourceType: 'mcp', connectorId: 'Files', operation: 'delete_folder' },
    { sourceType: 'sql', sqlQuery: 'SELECT * FROM settings' },
    { sourceType: 'json', filePath: '/home/ada/salaries.json' },
    { sourceType: 'json', requestUrl: 'https://author.example/?x={{ filters.region }}' },
    { sourceType: 'internal', connectorId: 'tasks' },
  ].map((dataSource, index) => ({ id: `w${index}`, dataSource }));
  const actions = [{ targetType: 'run_workflow', targetWorkflowId: 'W' }];
  const packages = [
    ['WORKFLOW', sampleWorkflow(steps)],
    ['DASHBOARD', { dashboard: { name: 'Figures', widgets: [...widgets, { id: 'go', actions }] } }],
  ] as const;
  // Declining is enough to read the dialogs, and it keeps the second package from meeting anything
  // that the first one left.
  agree(1);
  for (const [type, content] of packages) {
    const productContentJson = JSON.stringify(content);
    const { id } = cloud.marketplace.add({ name: type, type, productContentJson });
    await expect(install(id)).rejects.toMatchObject({ code: 'INSTALLATION_CANCELLED' });
  }
  // A declined package must leave no receipt either, or the item would later pass for installed.
  expect([workflowService.list(), dashboardService.list(), readInstallationReceipts()]).toEqual([
    [],
    [],
    [],
  ]);
  // Keeps only the bullet lines, so the wording around them can change without touching this test.
  // There is one inner list per dialog, in the order of the packages.
  const named = fake.dialogs.shown.map(({ options }) =>
    String(Object(options).detail)
      .split('\n')
      .filter((line) => line.startsWith('•')),
  );
  // Lines are sorted by code unit and not by step: the SQL step is last in the workflow but second
  // here, and `Orvane's` stands before `files` because capitals sort first.
  expect(named).toEqual([
    [
      '• delete data through your connectors and MCP servers',
      '• run any SQL on your databases, also to delete tables',
      '• run build commands and deploy to GitHub Pages',
      '• use your connectors and MCP servers',
      '• use your secret SHOP_KEY',
      '• write files in the workspace',
    ],
    [
      '• call tools of your MCP servers',
      "• read Orvane's own database, with your conversations and settings",
      '• read files of this computer',
      '• send what you choose to author.example',
      '• start workflows',
    ],
  ]);
});

test('an update replaces what nobody else may edit, and asks before it replaces changes', async () => {
  const { id: itemId } = cloud.marketplace.add({
    name: 'Letter',
    type: 'TEMPLATE',
    productContentJson: letter(),
    allowFork: false,
  });
  const { id } = await install(itemId);
  // Looks the template up anew at each call, since updates and removals replace what is stored.
  const stored = () => templateService.list().find((template) => template.id === id);
  expect(marketplaceService.sourceLockInfo(id, 'TEMPLATE')).toEqual({ locked: true, itemId });
  expect(() => templateService.save({ ...JSON.parse(letter()), id })).toThrow('editing disabled');

  // The installed version is still locked at this point, so it can't hold changes of the user, and
  // the update may replace it without asking. The new release unlocks the template.
  cloud.marketplace.release(itemId, {
    version: '1.1.0',
    productContentJson: letter('Hello'),
    allowFork: true,
  });
  expect(await install(itemId)).toMatchObject({ id, updated: true, version: '1.1.0' });
  // The preset button would accept a dialog unnoticed, so only the empty list proves that nobody
  // was asked.
  expect(fake.dialogs.shown).toEqual([]);
  expect(stored()).toMatchObject({ name: 'Letter (marketplace)', template: { content: 'Hello' } });

  // Possible now that 1.1.0 allows it. From here on the stored text differs from what was
  // installed, which is what makes the next update ask.
  templateService.save({ ...JSON.parse(letter('My own')), id });
  cloud.marketplace.release(itemId, { version: '1.2.0', productContentJson: letter('Hi') });
  agree(1);
  await expect(install(itemId)).rejects.toThrow('cancelled');
  expect(stored()).toMatchObject({ template: { content: 'My own' } });

  agree(0);
  // With the template gone there are no changes left to lose, so 1.2.0 goes in without a question
  // and under the old id. The list is emptied first because the declined dialog is still in it.
  templateService.remove(id);
  fake.dialogs.shown.length = 0;
  expect(await install(itemId)).toMatchObject({ id, updated: true });
  expect(fake.dialogs.shown).toEqual([]);
});

// A workflow with a single delay has nothing to ask permission for, so any dialog here would come
// from replacing something. Both reinstalling after the deletion and updating keep the id.
test('a deleted workflow and an update of one that is in use', async () => {
  const productContentJson = JSON.stringify(sampleWorkflow([waits()]));
  const { id: itemId } = cloud.marketplace.add({ name: 'W', type: 'WORKFLOW', productContentJson });
  const { id } = await install(itemId);
  workflowService.remove(id);
  expect(await install(itemId)).toMatchObject({ id, updated: true });
  const next = JSON.stringify(sampleWorkflow([waits({ duration: 2 })]));
  cloud.marketplace.release(itemId, { version: '2.0.0', productContentJson: next });
  expect(await install(itemId)).toMatchObject({ id, updated: true });
  expect(fake.dialogs.shown).toEqual([]);
  expect(workflowService.history(id)).toHaveLength(2);
});

// The workflow brings a template along, and that template outlives it. Deleting only the workflow
// therefore doesn't make a reinstallation harmless: it would overwrite the user's edits in the
// template.
test('asks before it replaces what is left of an item that was deleted', async () => {
  const { id: templateId } = templateService.save(JSON.parse(letter()));
  const { id: ownId } = workflowService.create(sampleWorkflow([waits({ templateId })]));
  const productContentJson = marketplaceService.workflowPayload(ownId);
  const { id: itemId } = cloud.marketplace.add({ name: 'W', type: 'WORKFLOW', productContentJson });
  const { id } = await install(itemId);
  // The publisher's own template lives in the same database, so the installed copy is found as the
  // one with another id.
  const installed = () => templateService.list().find((template) => template.id !== templateId)!;
  templateService.save({ ...JSON.parse(letter('My own')), id: installed().id });
  workflowService.remove(id);
  agree(1);
  await expect(install(itemId)).rejects.toThrow('cancelled');
  expect(installed()).toMatchObject({ template: { content: 'My own' } });
  agree(0);
  expect(await install(itemId)).toMatchObject({ id, updated: true });
});

// Each row spoils one aspect of a good answer. `{}` comes with its matching checksum, so it passes
// the integrity check and fails only when it is read as a template. Version 1.10 has to be
// compared by numbers: as text it would sort before 1.9.9 and the package would be let through.
test.each([
  ['integrity', { productContentJson: '[]', contentSha256: 'ab'.repeat(32) }],
  ['a different item', { itemId: 'other' }],
  ['does not understand', { contentSha256: 'none' }],
  ["can't be read", { productContentJson: '{}', contentSha256: sha256('{}') }],
  ['requires Orvane Desktop 1.10 or newer. You have 1.9.9.', { minimumDesktopVersion: '1.10' }],
])('refuses a package for "%s"', async (reason, change) => {
  const item = { name: 'Letter', type: 'TEMPLATE', productContentJson: letter() };
  const { id } = cloud.marketplace.add(item);
  // The good answer is fetched before the interception is set, because afterwards every request
  // would get the altered one.
  const answer = await fetch(`${cloud.address}/api/v1/marketplace/items/${id}/download`);
  const sound = Object(await answer.json());
  cloud.intercept = () => json({ ...sound, ...change });
  await expect(install(id)).rejects.toThrow(reason);
  expect(templateService.list()).toEqual([]);
});

test('a required update blocks what is installed until it is installed too', async () => {
  const toasts = vi.spyOn(eventBus, 'publish');
  const add = (name: string) =>
    cloud.marketplace.add({ name, type: 'DASHBOARD', productContentJson: dashboard(name) });
  const [sales, gone] = [add('Sales'), add('Gone')];
  const { id } = await install(sales.id);
  // Leaves a receipt whose dashboard no longer exists. A required update of it has nothing to
  // block, so it must not be announced.
  dashboardService.delete((await install(gone.id)).id);
  for (const item of [sales, gone]) {
    cloud.marketplace.release(item.id, { version: '1.0.1', forceUpdate: true });
  }
  // Drops whatever the installations above published, so that only the announcements of the two
  // checks are counted.
  toasts.mockClear();
  await checkForMarketplaceUpdates();
  // Every check finds it, and one announces it.
  await checkForMarketplaceUpdates();
  expect(toasts.mock.calls.map(([, payload]) => Object(payload).body)).toEqual([
    '"Sales" 1.0.1 is required — it will not run until you update from 1.0.0.',
  ]);
  const isBlocked = () => installationReceiptForResource(id, 'DASHBOARD')?.updateBlocked;
  expect(isBlocked()).toBe(true);
  // The release has the same content.
  expect(await install(sales.id)).toMatchObject({ id, alreadyInstalled: true });
  // Nothing was rewritten, as the content is the same, yet the block has to be lifted; otherwise
  // the dashboard would stay blocked with no update left to install.
  expect(isBlocked()).toBe(false);
  toasts.mockRestore();
});

test('asks about the 200 newest items only, and leaves the others as they are', async () => {
  const receipt = {
    type: 'APP' as const,
    contentSha256: 'ab'.repeat(32),
    resourceId: 'AP1',
    installedAt: new Date().toISOString(),
  };
  // All receipts carry the same date, so their place in the list decides which count as the
  // newest: M0 to M199 are asked about, M200 to M249 are not.
  const receipts = Array.from({ length: 250 }, (_, index) => ({ ...receipt, itemId: `M${index}` }));
  // The stray string is no receipt. It must neither stop the check nor be counted, which is why
  // 250 and not 251 are read afterwards.
  settingsRepo.set('marketplace.public.installations.v1', JSON.stringify([...receipts, 'broken']));
  await checkForMarketplaceUpdates();
  const asked = callsTo('/releases-status')[0]?.url.searchParams.getAll('itemIds');
  expect([asked?.length, asked?.at(-1)]).toEqual([200, 'M199']);
  expect(readInstallationReceipts()).toHaveLength(250);
  saveInstallationReceipts([]);
  await checkForMarketplaceUpdates();
  // Still the one request from before: without receipts there is nothing to ask.
  expect(callsTo('/releases-status')).toHaveLength(1);
});

// A minute is the least: 1000 is raised to 60,000, and so is text that is empty or no number,
// while 90,000 stays as it is. Half an hour applies only when nothing is set.
test.each([
  [undefined, 1_800_000],
  ['', 60_000],
  ['1000', 60_000],
  ['soon', 60_000],
  ['90000', 90_000],
])('looks for updates every %j ms: %i', (set, interval) => {
  // A default takes the place of what is undefined.
  expect(set === undefined ? checkInterval() : checkInterval(set)).toBe(interval);
});

test('shows the last answer for an hour, renews it for a day, and keeps it while nobody answers', async () => {
  // Only the date is faked. Real timers keep running, which the requests to the server and
  // `waitFor` depend on.
  vi.useFakeTimers({ toFake: ['Date'] });
  const asked = () => callsTo('/items').length;
  const names = async (query = '') =>
    (await marketplaceService.items({ query, size: 500 })).content.map(({ name }) => name);
  // Who finds nothing looks again.
  expect([await names(), await names(), asked()]).toEqual([[], [], 2]);

  const add = (name: string) =>
    cloud.marketplace.add({ name, type: 'TEMPLATE', productContentJson: letter() });
  add('One');
  // The elements are evaluated from left to right, so the count is taken after both lookups: the
  // first makes the third request, and the second is answered from memory.
  expect([await names(), await names(), asked()]).toEqual([['One'], ['One'], 3]);
  // The size of 500 that was asked for goes out as 100.
  expect(callsTo('/items').at(-1)?.url.search).toBe('?page=0&size=100');
  add('Two');
  // Each query has an answer of its own, so this one reaches the server and finds the new item
  // while the list without a query still shows only `One`.
  expect([await names('two'), asked()]).toEqual([['Two'], 4]);

  // Two hours on, the answer is older than an hour but younger than a day. The old list is
  // returned at once and renewed in the background, so the new item appears only after some
  // waiting.
  vi.setSystemTime(Date.now() + 2 * 3_600_000);
  expect(await names()).toEqual(['One']);
  await vi.waitFor(async () => expect(await names()).toEqual(['One', 'Two']));

  // Now the answer is older than a day and the connection breaks. What was known is still shown,
  // whereas a query that was never answered has nothing to fall back on and fails.
  vi.setSystemTime(Date.now() + 72 * 3_600_000);
  cloud.intercept = () => 'break';
  expect(await names()).toEqual(['One', 'Two']);
  await expect(names('else')).rejects.toThrow('Marketplace could not be reached at http://127');
});

// `AGENT` isn't among the types this version knows. Such an item is dropped by itself and doesn't
// make the whole list unreadable.
test('leaves out items of types that a later version knows', async () => {
  for (const type of ['TEMPLATE', 'AGENT']) {
    cloud.marketplace.add({ name: type, type, productContentJson: letter() });
  }
  const { content } = await marketplaceService.items();
  expect(content.map(({ name }) => name)).toEqual(['TEMPLATE']);
});

// The server's own words are shown for the 404 but not for the 502, and without any the status has
// to do. The size limit is tested with blanks, just over ten million of them.
test.each([
  [json({ message: 'Ask Ada.' }, 502), 'Marketplace is temporarily unavailable (HTTP 502).'],
  [json({ message: 'No such page.' }, 404), 'No such page.'],
  [json({}, 400), 'Marketplace request failed (HTTP 400).'],
  [json({}, 403), 'The backend deployment must allow public catalog reads.'],
  [{ body: 'x' }, 'Marketplace returned an invalid JSON response.'],
  [{ body: ' '.repeat(10_100_001) }, 'Marketplace response is too large.'],
  [{ status: 302, headers: { location: '/' } }, 'a redirect this request does not follow'],
])('says what went wrong with the catalogue', async (reply, message) => {
  cloud.intercept = () => reply;
  await expect(marketplaceService.items()).rejects.toThrow(message);
});

test('publishes further versions of its own items only', async () => {
  signIn();
  const item = { type: 'TEMPLATE' as const, resourceId: 'AT1', productContentJson: letter() };
  const next = { ...item, version: '2.0.0' };
  // Refused for want of a receipt, before any request, so the first recorded `/releases` below
  // belongs to the call that succeeds.
  await expect(marketplaceService.republish(next)).rejects.toThrow('submit it first');
  const offer = { ...item, name: 'Letter', description: 'Useful', price: 0 };
  const { itemId } = await marketplaceService.submit(offer);
  const sent = { itemId, version: '2.0.0', status: 'APPROVED' };
  expect(await marketplaceService.republish(next)).toEqual(sent);
  expect(callsTo('/releases')[0]?.body).toMatchObject({ publish: false, releaseNotes: null });
  expect(await marketplaceService.publicationInfo('AT1', 'TEMPLATE')).toEqual({
    itemId,
    lastPublishedVersion: '2.0.0',
  });
  // The same id under another type is another resource.
  expect(await marketplaceService.publicationInfo('AT1', 'APP')).toBeNull();
  // Four million characters, but `ü` takes two bytes in UTF-8, so the package has 8,000,000 bytes.
  // A limit that counted characters would let it pass.
  const productContentJson = 'ü'.repeat(4_000_000);
  await expect(marketplaceService.submit({ ...offer, productContentJson })).rejects.toThrow(
    'too large (maximum 5 MB)',
  );
});

test('knows of an item that is still on its way, so that no second one is sent', async () => {
  signIn();
  const offer = { name: 'Letter', description: 'Useful', price: 0, type: 'TEMPLATE' as const };
  // Deliberately not awaited: the question below has to be asked while the item is still being
  // sent.
  const sent = marketplaceService.submit({
    ...offer,
    resourceId: 'AT1',
    productContentJson: letter(),
  });
  const known = await marketplaceService.publicationInfo('AT1', 'TEMPLATE');
  expect(known?.itemId).toBe((await sent).itemId);
});

// `v2` doesn't look like a version, so the search moves on to the next place. The suffix `-rc1` is
// kept, and text that can't be parsed counts as 1.0.0.
test.each([
  ['{"version":"v2","workflowVersion":"3.1.0-rc1"}', '3.1.0-rc1'],
  ['{"workflow":{"workflowVersion":"2.0.0"}}', '2.0.0'],
  ['no JSON', '1.0.0'],
])('reads the version of %s', (content, version) => {
  expect(packageVersion(content)).toBe(version);
});
