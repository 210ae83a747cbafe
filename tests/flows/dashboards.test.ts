/*
 * Arranges one dashboard with the mouse and has AI generate another. The first test stores three
 * widgets, drags and resizes them in the page, and compares the stored layout after saving. The
 * second starts from the installed samples, picks a database in the dialog, and waits until the
 * widgets have loaded before it reads their texts.
 */
import { expect, it } from 'vitest';

import { addTrialAgent, invoke, openMainWindow, temporaryFolder } from './application.fixture';

it('keeps a layout that was dragged into shape, and shows it with its data', async () => {
  const { page } = await openMainWindow(temporaryFolder());
  const widget = (title: string) => ({ id: title, type: 'kpi', title });
  const definition = { id: 'd1', widgets: ['One', 'Two', 'Three'].map(widget) };
  await invoke(page, 'dashboards:upsert', { name: 'Work', definition });
  await page.evaluate("location.hash = '#/dashboards'");
  await page.getByRole('group', { name: 'Work' }).click();
  await page.getByText('Edit Layout').click();

  const tile = (title: string) => page.getByRole('group', { name: title }).first();
  // Moves One to the end, so the order becomes Two, Three, One.
  await tile('One').dragTo(tile('Three'));
  // Measured after the drag, since Two has moved to another place by then.
  const box = await tile('Two').boundingBox();
  if (!box) throw new Error('There is no widget.');
  const [right, bottom] = [box.x + box.width, box.y + box.height];
  // One pixel inside the corner, where the widget is resized.
  await page.mouse.move(right - 1, bottom - 1);
  await page.mouse.down();
  // Pulls the corner out by about the width of the widget, which doubles 3 columns to 6, and down
  // by about one row, from 2 to 3. Three keeps 3 by 2.
  await page.mouse.move(right + box.width, bottom + 91, { steps: 4 });
  await page.mouse.up();
  await page.getByText('Save Changes').click();

  // This button comes back when editing is over, so the layout is not read too early.
  await page.getByText('Edit Layout').waitFor();
  expect(await invoke(page, 'dashboards:get', { id: 'd1' })).toMatchObject({
    widgets: [
      { id: 'Two', layout: { w: 6, h: 3 } },
      { id: 'Three', layout: { w: 3, h: 2 } },
      { id: 'One' },
    ],
  });
  // No task was ever started here.
  await tile('Two').getByText('0', { exact: true }).waitFor();
});

it('makes a dashboard of a sentence, whose widgets all show data of the database', async () => {
  const { page } = await openMainWindow(temporaryFolder());
  await addTrialAgent(page);
  await invoke(page, 'dashboards:installSamples', undefined);
  await page.evaluate("location.hash = '#/dashboards'");
  await page.getByRole('button', { name: 'AI Generate' }).click();
  const dialog = page.getByRole('dialog', { name: 'AI Dashboard Generator' });
  await dialog
    .getByRole('textbox')
    .first()
    .fill('Sales by month from this database, with mistakes');
  await dialog.getByText('Use an existing database').click();
  await dialog.getByRole('combobox', { name: 'Database connection' }).click();
  await page.getByRole('option').first().click();
  await dialog.getByRole('button', { name: 'Generate' }).last().click();

  await page.getByRole('heading', { name: /^All about / }).waitFor({ timeout: 30_000 });
  const widgets = page.locator('qx-widget-host');
  // Must come before the check for skeletons: a page without widgets has none of those either, and
  // would pass at once.
  await expect.poll(() => widgets.count()).toBeGreaterThan(3);
  await expect.poll(() => page.locator('qx-skeleton').count()).toBe(0);
  const texts = await widgets.allInnerTexts();
  expect(texts.join('\n')).not.toMatch(/No data|Try again/);
});
