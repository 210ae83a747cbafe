// The parts of a chat with the assistant: canvas, docked app and context menu, each by itself.
export const address = '/kit/assistant';
export const isWorkshop = true;

/**
 * The same empty answers serve all the looks, so no runs or steps are drawn.
 */
const answers = { 'apps:runs': () => [], 'task:steps': () => [] };
/**
 * Returns a function of the page, so it can be an `act` by itself or a step in a longer one. The
 * first match is taken because a name may occur twice, as “Split” does with two canvases.
 */
const click = (name) => (page) => page.getByRole('button', { name, exact: true }).first().click();

export const looks = {
  canvas: { answers },
  split: {
    answers,
    async act(page) {
      await click('Split')(page);
      // The editor's text area appears some time after the click.
      await page.waitForSelector('.cm-content');
    },
  },
  workbench: {
    answers,
    async act(page) {
      await click('Expand')(page);
      // Buttons are sought inside the dialog, as the canvases behind it have a “Split” too.
      const workbench = page.locator('qx-canvas-workbench-dialog');
      await workbench.getByRole('button', { name: 'Split' }).click();
      await workbench.getByRole('button', { name: 'Mobile' }).click();
      await page.waitForTimeout(500);
    },
  },
  app: {
    answers,
    act: (page) => page.locator('qx-assistant-app-card').scrollIntoViewIfNeeded(),
  },
  'app-focused': { answers, act: click('Open focused form view') },
  context: { answers, act: click('Add context') },
  'context-items': {
    answers,
    // Choosing closes the menu and changes the trigger's label, so it is reopened by its place and
    // not by its name. With the samples, the third entry is “Price list 2026”, which “price” keeps
    // in view as the selected one.
    async act(page) {
      await click('Add context')(page);
      await page.getByRole('menuitem', { name: 'Knowledge' }).click();
      await page.getByRole('menuitemradio').nth(2).click();
      await page.locator('qx-context-menu button').first().click();
      await page.getByRole('menuitem', { name: 'Knowledge' }).click();
      await page.getByLabel('Search Knowledge').fill('price');
    },
  },
};
