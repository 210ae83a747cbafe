/*
 * Builds a workflow by keyboard, tries its steps one by one with given results, and then runs it
 * as a task to see whether the run agrees with the trial. The orders are served by a local server
 * and are also given to the trials, so both work on the same data. The editor helper holds the
 * steps that repeat; it finds everything by its accessible name, so the names given to steps also
 * serve to find the places for later ones.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import type { Locator, Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';

import { openMainWindow, temporaryFolder } from './application.fixture';

const orders = {
  status: 'open',
  items: [
    { name: 'Ada', total: 3 },
    { name: 'Grace', total: 5 },
  ],
};

async function serveOrders(): Promise<string> {
  // Port 0 lets the system choose a free one, which can be read only after the server listens.
  const server = createServer((_, answer) => {
    answer.setHeader('content-type', 'application/json').end(JSON.stringify(orders));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/orders`;
}

/** Works by keyboard, as the canvas allows: what lies out of sight is brought up. */
function editor(page: Page) {
  const form = page.getByRole('region', { name: 'Configuration' });
  const trial = page.getByRole('region', { name: 'Test' });
  // Focusing a step brings up its toolbar, so this comes before any action on it. The name must
  // match to its end: "Fetch" finds "Step 1: Fetch" but not a longer name. It becomes part of a
  // pattern, so it should hold no special characters.
  const actionsFor = async (step: string): Promise<Locator> => {
    await page.getByRole('group', { name: new RegExp(`^Step \\d+: ${step}$`) }).focus();
    return page.getByRole('toolbar', { name: `Actions for ${step}` });
  };
  const press = async (step: string, action: string) =>
    (await actionsFor(step)).getByRole('button', { name: action }).press('Enter');
  const stepName = form.getByLabel('Step name');
  // The name given last, shared by the calls of add. It tells the form of the new step from that
  // of the one before.
  let added = '';
  return {
    form,
    trial,
    press,
    // The place is the full name of a button on the canvas, and the type is searched for and taken
    // with Enter. After "Fetch", the name field must stop showing "Fetch" before it is filled, or
    // the older step would be renamed.
    async add(place: string, type: string, name: string) {
      await page.getByRole('button', { name: place, exact: true }).press('Enter');
      await page.getByRole('textbox', { name: 'Search step types' }).fill(type);
      await page.keyboard.press('Enter');
      // The form of the step before is there for another moment.
      await expect.poll(() => stepName.inputValue()).not.toBe(added);
      await stepName.fill(name);
      added = name;
    },
    // Returns only when the mark for unsaved changes is gone, so that one may leave the page
    // afterwards.
    async save() {
      await page.keyboard.press('ControlOrMeta+s');
      await page.getByText('Unsaved changes').waitFor({ state: 'hidden' });
    },
    /** What the step makes of earlier results. */
    async tryOut(step: string, results: object): Promise<string> {
      // Works on the given results alone, so a step can be tried without running those before it.
      // The panel is closed at the end to leave the canvas free for the next trial.
      await press(step, 'Try this step');
      await trial.getByRole('button', { name: 'Test step' }).press('Enter');
      await trial.getByText('Ready', { exact: true }).waitFor();
      const context = JSON.stringify({ input: {}, results });
      await trial.getByLabel('Local preview context (JSON)').fill(context);
      await trial.getByRole('button', { name: 'Run node safely' }).press('Enter');
      const output = await trial.getByLabel('Output').innerText();
      await trial.getByRole('button', { name: 'Close the test' }).press('Enter');
      return output;
    },
  };
}

it('runs a workflow that was built by hand as its trials said', async () => {
  const url = await serveOrders();
  const { page } = await openMainWindow(temporaryFolder());
  const { form, press, add, save, tryOut } = editor(page);

  await page.evaluate("location.hash = '#/workflows/new'");
  await page.getByRole('tab', { name: 'Details' }).press('Enter');
  await page.getByLabel('Workflow name').fill('Open orders');
  await page.getByRole('tab', { name: /^Steps/ }).press('Enter');
  // A new workflow comes with this step, which is removed so that the first one can be placed by
  // hand.
  await press('Analyse Requirement', 'Delete');
  await add('Add the first step', 'HTTP Request', 'Fetch');
  await form.getByLabel('URL').fill(url);
  await add('Insert a step after Fetch', 'Condition', 'Any open');
  await form.getByRole('button', { name: 'Add rule' }).press('Enter');
  await form.getByLabel('Variable of rule 1').fill('results.httpResponse.body.status');
  await form.getByLabel('Value of rule 1').fill('open');
  // Goes into the branch for a true condition. The status of the orders is "open", so the run
  // takes this way.
  await add('Insert a step after Any open, True', 'Loop', 'Each order');
  await form.getByLabel('List').fill('results.httpResponse.body.items');
  await add('Insert a step after Each order, Loop body (empty)', 'Render Template', 'Line');
  await form.getByLabel('Result key').fill('line');
  // Writes one line for each order, such as "Ada: 3", under the result key "line".
  await form.getByLabel('Inline template').fill('{{ loop.item.name }}: {{ loop.item.total }}');
  // Placed after the loop and not in its body, so it runs once and can read the lines of all
  // rounds.
  await add('Insert a step after Each order', 'Render Template', 'Report');
  await form.getByLabel('Result key').fill('report');
  await form.getByLabel('Inline template').fill('First {{ results.loopResults[0].line }}');
  await save();

  // Changes a step that was saved before. The word "Last" in the later results proves that the
  // second save counts and not the first.
  await form.getByLabel('Inline template').fill('Last {{ results.loopResults[1].line }}');
  await save();
  // Leaving and opening the workflow again makes the trials use what was stored, not what the
  // editor still held.
  await page.getByRole('link', { name: 'Back to Workflows' }).press('Enter');
  await page.getByRole('heading', { name: 'Workflows', exact: true }).waitFor();
  await page.getByText('Open orders').press('Enter');

  const httpResponse = { body: orders };
  expect(await tryOut('Fetch', {})).toContain('{}');
  expect(await tryOut('Any open', { httpResponse })).toContain('{}');
  expect(await tryOut('Each order', { httpResponse })).toContain('{}');
  // What the loop yields for the two orders: one entry for each, in their order. Index 1 is
  // therefore "Grace: 5", and the report becomes "Last Grace: 5".
  const loopResults = [{ line: 'Ada: 3' }, { line: 'Grace: 5' }];
  const tried = JSON.parse(await tryOut('Report', { loopResults }));
  expect(tried).toEqual({ report: 'Last Grace: 5' });

  // The address of the editor holds the id that the task needs to name its workflow.
  const [, id] = /workflows\/(.+)\/edit/.exec(page.url()) ?? [];
  const task = JSON.stringify({ name: 'Count open orders', workflowId: id });
  const created = await page.evaluate(`orvane.invoke('task:create', ${task})`);
  await page.getByRole('link', { name: 'Tasks', exact: true }).press('Enter');
  const row = page.getByRole('row', { name: /Count open orders/ });
  await row.getByText('Completed').waitFor();
  const steps = await page.evaluate(
    `orvane.invoke('task:steps', { id: ${JSON.stringify(Object(created).data.id)} })`,
  );
  const report = Object(steps).data.find((step: unknown) => Object(step).stepName === 'Report');
  // The outputs are stored as JSON text, so they are read before they are compared. The run had to
  // fetch, decide and loop by itself to arrive at what the trial gave.
  expect(JSON.parse(report.stepOutputs)).toEqual(tried);
});
