import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';

import { field } from '#shared/forms/form.fixture';
import type { AppDefinition, AppFormField } from '#shared/records/app';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { installDesktop } from '../../../desktop/desktop';
import { createFakeDesktop } from '../../../desktop/fake-desktop';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { workflowService } from '../../workflows/workflow-service';
import { appService } from '../app-service';
import { formService } from '../forms/form-service';
import { templateService } from '../templates/template-service';
import { installAppBundle, readAppBundle } from './app-bundle';
import { appBundleService } from './app-bundle-service';

const folder = useTemporaryDatabase();
const fake = createFakeDesktop();
const file = join(folder, 'offers.json');

beforeAll(() => installDesktop(fake));
afterAll(() => installDesktop(undefined));
beforeEach(() => {
  fake.dialogs.answerSave = () => file;
  fake.dialogs.answerOpen = () => [file];
  fake.dialogs.answerMessage = () => ({ button: 0 });
});

const calls = (...targets: string[]) =>
  targets.map((workflowId) =>
    sampleStep(`call-${workflowId}`, 'SUB_WORKFLOW', {
      workflowId,
      workflowVersion: '1.0.0',
      outputKey: workflowId,
    }),
  );
const waits = (inputs = {}) => sampleStep('wait', 'DELAY', { duration: 1, ...inputs });

/** An app whose workflow calls another one twice over, which uses a template. */
function storeApp(): AppDefinition {
  const template = { format: 'text', content: 'Dear' } as const;
  const { id: templateId } = templateService.save({ name: 'Letter', template });
  const create = (id: string, steps: WorkflowDefinition['steps']) =>
    workflowService.create(sampleWorkflow(steps, { id, name: id }));
  create('write', [waits({ templateId, connectionId: 'shop' })]);
  create('check', calls('write'));
  create('root', [
    ...calls('check', 'write'),
    sampleStep('get', 'HTTP_REQUEST', { url: 'https://ann:hunter22@example.org' }),
  ]);
  const email: AppFormField = {
    id: 'email',
    key: 'email',
    label: 'E-mail',
    type: 'email',
    required: true,
    width: 'full',
    httpAction: {
      buttonLabel: 'Look up',
      method: 'GET',
      url: 'https://example.org',
      headers: [
        { key: 'X-Api-Key', value: 'hunter22' },
        { key: 'X-Token', value: '{{ email }}' },
      ],
    },
  };
  const pin = field('pin', {
    type: 'pin',
    defaultValue: 'hunter22',
    defaultSource: { type: 'static', value: 'hunter22' },
  });
  const all = field('all', {
    type: 'array',
    itemFields: [pin],
    defaultValue: [{ pin: 'hunter22' }],
  });
  const form = formService.save({ name: 'Contact', fields: [email, pin, all] });
  return appService.save({ name: 'Offers & more', workflowId: 'root', formId: form.id });
}

const readFile = () => JSON.parse(readFileSync(file, 'utf8'));
const counts = () => [
  appService.list().length,
  formService.list().length,
  templateService.list().length,
  workflowService.list().length,
];

it('takes an app to a file and back, with all that it needs', async () => {
  const { id } = storeApp();
  expect(await appBundleService.exportBundle(id)).toEqual({ path: file });
  expect(fake.dialogs.shown.at(-1)).toMatchObject({
    options: { proposedPath: 'offers-more.orvane-app.json' },
  });
  expect(readFileSync(file, 'utf8')).not.toContain('hunter22');
  expect(readFile().form.fields[0].httpAction.headers).toMatchObject([
    { key: 'X-Api-Key', value: '[enter your own key]' },
    { key: 'X-Token', value: '{{ email }}' },
  ]);

  const apps = await appBundleService.importBundle();
  expect(fake.dialogs.shown.at(-1)).toMatchObject({
    options: {
      detail:
        'Workflow: root\nForm: Contact (3 fields)\nTemplates: 1\nNot on this computer: the data source of "wait". Choose another one in the workflow before you run the app.',
    },
  });
  const imported = apps?.find((app) => app.id !== id);
  expect(imported).toMatchObject({
    name: 'Offers & more (imported)',
    enabled: true,
    formFields: [{ key: 'email' }, { key: 'pin' }, { key: 'all' }],
  });
  const root = workflowService.get(imported?.workflowId ?? '');
  const check = workflowService.get(String(root?.steps[0]?.inputs.workflowId));
  const write = workflowService.get(String(root?.steps[1]?.inputs.workflowId));
  expect([root, check, write].map((workflow) => workflow?.name)).toEqual([
    'root (imported)',
    'check (imported)',
    'write (imported)',
  ]);
  expect(check?.steps[0]?.inputs.workflowId).toBe(write?.id);
  const letter = templateService.list().find(({ name }) => name === 'Letter (imported)');
  expect(write?.steps[0]?.inputs.templateId).toBe(letter?.id);
  expect(counts()).toEqual([2, 2, 2, 6]);
});

type Change = (bundle: ReturnType<typeof readFile>) => void;

it.each<[refusal: string, change: Change]>([
  ['is missing child workflow(s): write.', ({ workflows }) => workflows.shift()],
  ['is missing template definition(s): AT', (bundle) => (bundle.templates = [])],
  ['does not contain a workflow to run.', (bundle) => (bundle.workflow = null)],
  [
    'contains unused child workflow(s): extra.',
    ({ workflows }) => workflows.push({ ...workflows[0], id: 'extra' }),
  ],
  [
    'pins write at 1.0.0, but bundles version 1.1.0.',
    ({ workflows }) => (workflows[0].workflowVersion = '1.1.0'),
  ],
  [
    'contains a sub-workflow cycle: root -> check -> write -> root.',
    ({ workflows }) => (workflows[0].steps = calls('root')),
  ],
  ['Bundled workflow "check" is invalid: ', ({ workflows }) => (workflows[1].steps = [])],
  [
    'Not a valid Orvane app bundle: form.fields.0.width ',
    ({ form }) => delete form.fields[0].width,
  ],
  // Only storing the form finds this, after the workflows are stored.
  ['"E-mail" is assigned to a section', ({ form }) => (form.fields[0].section = 'gone')],
])('refuses a changed file and leaves nothing behind: %s', async (refusal, change) => {
  await appBundleService.exportBundle(storeApp().id);
  const bundle = readFile();
  change(bundle);
  writeFileSync(file, JSON.stringify(bundle));
  const before = counts();
  await expect(appBundleService.importBundle()).rejects.toThrow(refusal);
  expect(counts()).toEqual(before);
});

it('exports nothing that could not be imported', async () => {
  const { id } = storeApp();
  const json = JSON.stringify(workflowService.get('write'));
  const [letter] = templateService.list();
  workflowService.update('write', JSON.parse(json.replace(letter!.id, '')));
  templateService.remove(letter!.id);
  fake.dialogs.shown.length = 0;
  await expect(appBundleService.exportBundle(id)).rejects.toThrow(
    `Workflow references missing template: ${letter!.id}.`,
  );
  expect(fake.dialogs.shown).toEqual([]);
});

it('reads the files of the first version', () => {
  const bundle = {
    kind: 'orvane-app-bundle',
    version: 1,
    exportedAt: '',
    app: { name: 'Old' },
    form: null,
    template: { name: 'Letter', template: { format: 'text', content: 'Dear' } },
    workflow: sampleWorkflow([waits()]),
  };
  const app = installAppBundle(readAppBundle(bundle), { suffix: '(imported)' });
  expect(app).toMatchObject({ templateId: null, formId: null, formFields: [] });
  expect(templateService.list()).toMatchObject([{ name: 'Letter (imported)' }]);
});

it('installs an item of the marketplace again in its own place', async () => {
  await appBundleService.exportBundle(storeApp().id);
  const install = () =>
    installAppBundle(readAppBundle(readFile()), {
      suffix: '(marketplace)',
      marketplaceItem: 'item-1',
    });
  const { id } = install();
  const before = counts();
  expect(install().id).toBe(id);
  expect(counts()).toEqual(before);
  expect(id).toMatch(/^AP[\da-f]{20}$/);
});
