/*
 * Checks what surrounds the pages: the look, the navigation by keyboard and the question before
 * quitting. Each test opens a window on a folder of its own; a second start on the same folder
 * shows what was kept. Accessibility is measured by a library that is put into the page as text,
 * and only once the page has come to rest.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';

import { openMainWindow, temporaryFolder } from './application.fixture';

/**
 * Read as text because it runs in the page and not here.
 */
const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/** Ends once nothing fades or moves any more, but for what never ends. Colours are right only then. */
const STILL = `(async () => {
  const isMoving = ({ playState, effect }) =>
    playState === 'running' && effect.getComputedTiming().endTime < Infinity;
  // What moves is asked for anew: that of a removed element may never tell that it has ended.
  do {
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
  } while (document.getAnimations().some(isMoving));
})()`;

/** What seriously keeps people from using a part of the page, each with the first element that does. */
async function barriers(page: Page, part = 'html'): Promise<unknown> {
  // Defines the global that the last step calls. It is put in at each call, so a page that was
  // loaded anew has it too.
  await page.evaluate(axe);
  await page.evaluate(STILL);
  // Gives lines such as "rule: <element>", so a failed comparison with an empty list already tells
  // what is wrong and where. Lesser impacts are dropped.
  return page.evaluate(`axe.run('${part}', { resultTypes: ['violations'] }).then(({ violations }) =>
    violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .map(({ id, nodes }) => id + ': ' + nodes[0].html))`);
}

/**
 * Opens a connection of its own beside that of the running application, and closes it at once so
 * that no lock stays behind.
 */
function changeDatabase(dataFolder: string, statement: string): void {
  const database = new DatabaseSync(join(dataFolder, 'data/orvane.db'));
  database.exec(statement);
  database.close();
}

it('opens again in the look that was chosen, with the pinned favorites', async () => {
  const folder = temporaryFolder();
  const first = await openMainWindow(folder);
  // The favorites go straight into the storage of the page, the theme through the application. The
  // value of the block is the promise of its last line, so the call ends only when the settings
  // have been answered.
  await first.page.evaluate(`{
    const favorite = { id: 'task:T1', label: 'Invoices', description: '', path: '/tasks/T1' };
    const favorites = JSON.stringify([{ ...favorite, icon: 'tasks', kind: 'task' }]);
    localStorage.setItem('orvane:navigation:favorites:v1', favorites);
    orvane.invoke('settings:update', { theme: 'orvane-ruby', fontSize: 'large' });
  }`);
  await first.page.getByRole('button', { name: 'Switch to light mode' }).click();
  // The button is named after the other mode, so its new name tells that the change has taken
  // place. Only then may the application be ended.
  await first.page.getByRole('button', { name: 'Switch to dark mode' }).waitFor();
  first.application.kill('SIGTERM');
  await first.application.ended;

  const { page } = await openMainWindow(folder);
  await page.getByRole('link', { name: 'Invoices' }).waitFor();
  // The address colours the page before anything is drawn.
  expect(await page.evaluate('performance.getEntriesByType("navigation")[0].name')).toMatch(
    /\?theme=orvane-ruby&mode=light$/,
  );
  const look = `[getComputedStyle(document.body).backgroundColor, document.documentElement.style.fontSize]`;
  // Polled, as the large font size can reach the page after the address has set its colours.
  await expect.poll(() => page.evaluate(look)).toEqual(['rgb(250, 241, 243)', '18px']);
});

it('goes everywhere by keyboard, and shuts nobody out', async () => {
  const { page } = await openMainWindow(temporaryFolder());
  const menu = page.getByRole('navigation', { name: 'Main' });
  const [home, ...others] = await menu.getByRole('link').all();
  // The first link comes last, so that choosing it is a change from another page like all the
  // others.
  for (const link of home ? [...others, home] : []) {
    await link.focus();
    await page.keyboard.press('Enter');
    await expect.poll(() => link.getAttribute('aria-current')).toBe('page');
    // The focus goes into the page: to its start, or where one writes at once.
    const focus = `document.activeElement.closest('#main-content') !== null`;
    await expect.poll(() => page.evaluate(focus)).toBe(true);
    // Looks at the main part only, since the frame around it is the same everywhere and is checked
    // once after the loop. The address is the message, to tell which page failed.
    expect(await barriers(page, 'main'), page.url()).toEqual([]);
  }
  expect(await barriers(page)).toEqual([]);
  // In a browser this opens another window.
  await menu.getByRole('link', { name: 'Skills' }).click({ modifiers: ['Control'] });
  await expect.poll(() => page.url()).toMatch(/#\/skills$/);
});

it('lists running work before it quits, below notices, and goes on when the user stays', async () => {
  const folder = temporaryFolder();
  const { application, page } = await openMainWindow(folder, { ORVANE_E2E_QUIT_PROMPT: '1' });
  // Done once the window is open, because the table must exist by then. The task counts as running
  // work, and the trigger refuses each new row in the settings, so that the change of mode below
  // fails and leaves a notice.
  changeDatabase(
    folder,
    `INSERT INTO tasks (id, name, workflow_id, status, created_at, updated_at)
     VALUES ('TK1', 'Sort invoices', 'WF1', 'EXECUTING', '2027-01-01', '2027-01-01');
     CREATE TRIGGER full BEFORE INSERT ON settings BEGIN SELECT RAISE(ABORT, 'Full.'); END`,
  );
  // A page that has just opened may take the focus, and with it a key.
  await page.getByRole('button', { name: 'Switch to light mode' }).click();
  const notice = page.getByText('The new mode could not be saved');
  await notice.waitFor();

  // Used twice on one window: the first question is turned down with Escape, the second accepted
  // with Enter. The text proves that the row added above was counted.
  const asks = async () => {
    await page.evaluate("orvane.invoke('window:close')");
    const dialog = page.getByRole('dialog', { name: 'Quit Orvane?' });
    await dialog.getByText('1 agent run is still working — it will be stopped.').waitFor();
    return dialog;
  };
  const dialog = await asks();
  expect(await barriers(page)).toEqual([]);
  await notice.click(); // Nothing lies above it.
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
  // The focus returns to the button that was pressed before the question. It bears the name for
  // light mode, although that mode could not be saved.
  expect(await page.evaluate('document.activeElement.title')).toBe('Switch to dark mode');

  await asks();
  // The window can be gone before it has confirmed the key.
  await page.keyboard.press('Enter').catch(() => undefined);
  expect(await application.ended, application.output()).toBe(0);
});
