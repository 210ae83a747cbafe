/*
 * Takes apps from their form to the rendered result, one stored by commands and one that AI makes
 * of a sentence. For the first, makeApp stores a workflow, a form and then the app that joins them
 * by their ids, and the test fills in and runs it in the page. The second checks that nothing is
 * stored before the user agrees, then runs the new app by a command and polls its output.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';

import { sampleStep, sampleWorkflow } from '../../src/shared/workflow/samples';
import { addTrialAgent, invoke, openMainWindow, temporaryFolder } from './application.fixture';

/**
 * One word serves as id, key and label, so a test finds an input by the same name that the
 * template reads. What is in more comes last and can replace a default.
 */
const field = (key: string, type: string, more: object = {}) => ({
  id: key,
  key,
  label: key,
  type,
  required: false,
  width: 'full',
  ...more,
});

async function makeApp(page: Page): Promise<string> {
  // Within the each block, What is read from the current row: rows with Tea and Cake give "- Tea"
  // and "- Cake", each on its own line.
  const letter =
    '# Hello {{ input.params.Name }}\n{{#each input.params.Rows}}- {{ What }}\n{{/each}}';
  const templates = [{ id: 'a', format: 'markdown', template: letter, outputPath: 'letter.md' }];
  // The approval keeps a run open after the letter is written. Without it a run could end before
  // the test starts a second one or stops it.
  const workflow = sampleWorkflow([
    sampleStep('Write', 'TEMPLATE_RENDER', { templates }),
    sampleStep('Ask', 'HUMAN_APPROVAL', { message: 'Is the letter right?' }),
  ]);
  await invoke(page, 'workflow:create', { workflow });
  // Two rows are there from the start, so first() and last() find different inputs without a row
  // being added.
  const rows = { itemFields: [field('What', 'text')], initialItems: 2 };
  const fields = [field('Name', 'text'), field('Rows', 'array', rows), field('File', 'file')];
  const form = Object(await invoke(page, 'apps:forms:update', { name: 'Letter form', fields }));
  const app = { name: 'Letter', workflowId: workflow.id, formId: form.id };
  return Object(await invoke(page, 'apps:update', app)).id;
}

it('runs an app from its form to the result beside it, one run at a time', async () => {
  const { page } = await openMainWindow(temporaryFolder());
  const id = await makeApp(page);
  await page.evaluate(`location.hash = '#/apps/${id}/edit'`);
  await page.getByRole('button', { name: 'Run', exact: true }).click();
  const dialog = page.getByRole('dialog', { name: 'Letter' });
  const run = dialog.getByRole('button', { name: 'Run', exact: true });
  await dialog.getByLabel('Name').fill('Ada');
  await dialog.getByLabel('What').first().fill('Tea');
  await dialog.getByLabel('What').last().fill('Cake');
  const file = { name: 'note.txt', mimeType: 'text/plain', buffer: Buffer.from('hi') };
  await dialog.locator('input[type=file]').setInputFiles(file);
  await run.click();
  // Shows that the first run has reached its approval, so the next click surely meets a run in
  // progress.
  await dialog.getByText('Is the letter right?').waitFor();

  await run.click();
  await dialog.getByText('already has a workflow run in progress').waitFor();
  await dialog.getByRole('button', { name: 'Approve' }).click();
  const result = dialog.frameLocator('iframe');
  await result.getByRole('heading', { name: 'Hello Ada' }).waitFor();
  // Proves both the loop over the rows and their order.
  expect(await result.getByRole('listitem').allInnerTexts()).toEqual(['Tea', 'Cake']);
  // The array has to match in length, so the refused second click must not have left a run. Of the
  // file, the values hold only its name.
  expect(await invoke(page, 'apps:runs', { id })).toMatchObject([
    {
      input: {
        values: { Name: 'Ada', Rows: [{ What: 'Tea' }, { What: 'Cake' }], File: 'note.txt' },
      },
    },
  ]);

  await run.click();
  await dialog.getByRole('button', { name: 'Stop' }).click();
  await dialog.getByText('This run was stopped').waitFor();
  // Starting once more shows that a stopped run no longer blocks the app.
  await run.click();
  await dialog.getByText('Is the letter right?').waitFor();
});

it('makes an app of a sentence, which the user looks at before it is stored', async () => {
  const { page } = await openMainWindow(temporaryFolder());
  await addTrialAgent(page);
  // Gives undefined as long as no app has this name, which serves both the check before storing
  // and the poll after it.
  const findApp = async () =>
    Object(await invoke(page, 'apps:list', {})).find(
      ({ name }: { name: string }) => name === 'Offer from positions',
    );
  await page.evaluate("location.hash = '#/apps'");
  await page.getByRole('button', { name: 'Generate', exact: true }).click();
  const dialog = page.getByRole('dialog', { name: 'Generate App with AI' });
  await dialog.getByRole('textbox').fill('An offer from a list of positions, with mistakes');
  await dialog.getByRole('button', { name: 'Generate app' }).click();
  await dialog.getByText('Repeating entries').waitFor();
  // Means something only now that the proposal is on the screen; earlier the app would be missing
  // in any case.
  expect(await findApp()).toBeUndefined();

  await dialog.getByRole('button', { name: 'Create App' }).click();
  await page.getByRole('heading', { name: 'Offer from positions' }).waitFor();
  // Polled, as the heading and the stored list need not change at the same moment.
  await expect.poll(findApp).toBeDefined();
  const app = await findApp();
  const lineItems = [{ description: 'Tea', quantity: 2, unitPrice: 3 }];
  const values = { customerName: 'Ada', lineItems };
  const { id } = Object(await invoke(page, 'apps:run', { id: app.id, values }));
  // The command gives an id to follow, not the output, so the output is asked for again until the
  // row is in it: quantity 2 right beside Tea.
  await expect
    .poll(() => invoke(page, 'task:output', { id, format: 'html' }), { timeout: 20_000 })
    .toMatchObject({ content: expect.stringContaining('<td>Tea</td><td>2</td>') });
});
