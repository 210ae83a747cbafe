/*
 * Builds and edits apps in the editor of a running Orvane, once by hand and once with AI. Both
 * tests open a window on a temporary folder and store a one-step template workflow before they
 * enter the editor. The first kills the application and opens it again on the same folder, so that
 * folder alone carries the draft from one process to the next. The second prepares its form and
 * app by commands, changes them in the page, and reads the stored form back by a command.
 */
import { setTimeout as delay } from 'node:timers/promises';

import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';

import { normalizeCatalogConfig } from '../../src/shared/forms/catalog/catalog-config';
import { sampleStep, sampleWorkflow } from '../../src/shared/workflow/samples';
import { addTrialAgent, invoke, openMainWindow, temporaryFolder } from './application.fixture';

const template = 'Dear {{ input.params.customer }}';
/**
 * Gives back the id for an app to refer to. A refused command fails the test inside invoke, so
 * whoever gets an id has a stored workflow.
 */
const makeWorkflow = async (page: Page) => {
  const templates = [{ id: 'a', format: 'markdown', template, outputPath: 'letter.md' }];
  const workflow = sampleWorkflow([sampleStep('Write', 'TEMPLATE_RENDER', { templates })]);
  await invoke(page, 'workflow:create', { workflow });
  return workflow.id;
};
/**
 * Sets only the hash, so the page is not loaded anew. It resolves before the new view is there,
 * which is why callers wait for an element next.
 */
const goTo = (page: Page, address: string) => page.evaluate(`location.hash = '#${address}'`);

it('builds an app by hand, which outlives a crash before it was saved', async () => {
  const folder = temporaryFolder();
  const { application, page } = await openMainWindow(folder);
  await makeWorkflow(page);
  await goTo(page, '/apps/new');
  await page.getByLabel('App name').fill('Letter');
  await page.getByRole('button', { name: 'Next: Form Builder' }).click();
  await page.getByRole('button', { name: 'Add Field' }).first().click();
  // The keyboard types into whatever has the focus, so the new label must have it before the first
  // key is pressed.
  await page.getByLabel('Field Label').and(page.locator(':focus')).waitFor();
  await page.keyboard.type('Customer');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Collapse Customer' }).waitFor();
  // The page shows nothing to wait for here. SIGKILL leaves the application no moment to write
  // anything, so the draft must be on the disk before it.
  await delay(1500);
  application.kill('SIGKILL');
  // Two processes must not work on the same data folder at once.
  await application.ended;

  const { page: again } = await openMainWindow(folder);
  await goTo(again, '/apps/new');
  await again.getByRole('button', { name: 'Restore' }).click();
  // Name and field are not entered again: from here on they can come only from the restored draft.
  await again.getByRole('button', { name: 'Review & Create' }).click();
  await again.getByRole('button', { name: 'Create App' }).click();
  await again.getByRole('button', { name: 'Run', exact: true }).click();
  const dialog = again.getByRole('dialog', { name: 'Letter' });
  await dialog.getByLabel('Customer').fill('Ada');
  await dialog.getByRole('button', { name: 'Run', exact: true }).click();
  // Appears only if the value typed under the label Customer reaches the template as
  // input.params.customer.
  await dialog.frameLocator('iframe').getByText('Dear Ada').waitFor();
});

it('keeps all of a form to which AI adds a field', async () => {
  const { page } = await openMainWindow(temporaryFolder());
  await addTrialAgent(page);
  const workflowId = await makeWorkflow(page);
  const base = { required: false, width: 'full', validation: [] };
  // Each field has settings of its own kind, such as maxLength, optionLabels or a catalog, so that
  // the comparison at the end notices when one gets lost.
  const fields = [
    { ...base, id: 'n', key: 'customer_name', label: 'Name', type: 'text', maxLength: 40 },
    {
      ...base,
      id: 't',
      key: 'tone',
      label: 'Tone',
      type: 'select',
      options: ['f', 'g'],
      optionLabels: ['Friendly', 'Grave'],
    },
    {
      ...base,
      id: 'c',
      key: 'design',
      label: 'Design',
      type: 'catalog',
      catalog: normalizeCatalogConfig({
        source: { type: 'inline', items: [{ id: 'x', title: 'Plain' }] },
      }),
    },
  ];
  // Refers to fields by id, not by key: choosing Grave stores 'g' in field t, which hides field c.
  // New ids would break the rule even if all labels stayed.
  const rules = [
    {
      id: 'r',
      name: 'Grave',
      enabled: true,
      when: {
        operator: 'and',
        conditions: [{ id: 'q', fieldId: 't', operator: 'equals', value: 'g' }],
      },
      actions: [{ id: 'a', type: 'hide', target: 'field', targetId: 'c' }],
    },
  ];
  const layout = { mode: 'default', orientation: 'horizontal', sections: [], rules };
  const form = Object(await invoke(page, 'apps:forms:update', { name: 'F', fields, layout }));
  const app = { name: 'Letter', workflowId, formId: form.id };
  const { id } = Object(await invoke(page, 'apps:update', app));

  await goTo(page, `/apps/${id}/edit`);
  await page.getByRole('tab', { name: 'Form Builder' }).click();
  await page.getByRole('button', { name: 'Edit with AI' }).click();
  await page.getByText('Add a review page before submission').waitFor();
  await page.locator('textarea:focus').waitFor();
  await page.keyboard.type('Phone number');
  await page.keyboard.press('ControlOrMeta+Enter');
  // The name of the button holds the label of the field, so this one locator tells whether the
  // field is there, after the answer and after the undo.
  const added = page.getByRole('button', { name: 'Expand Phone number' });
  await added.waitFor();
  await page.getByRole('button', { name: 'Undo', exact: true }).click();
  await added.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Redo', exact: true }).click();
  await page.getByRole('button', { name: 'Update App' }).click();
  // The form is read by a command next, so the update has to be through first.
  await page.getByText('has been updated').waitFor();

  const stored = Object(await invoke(page, 'apps:forms:list', {})).find(
    ({ id: formId }: { id: string }) => formId === form.id,
  );
  // An array must match in length and order, so this asks for the three old fields, unchanged, and
  // one new field at the end.
  expect(stored.fields).toMatchObject([...form.fields, { label: 'Phone number' }]);
  expect(stored.layout.rules).toEqual(rules);
});
