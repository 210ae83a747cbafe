/*
 * Takes one wish from the keyboard to a finished file, then kills the application and looks for
 * the same task after a new start. A local model server gives the answers, and the agent stored
 * first leads the application to it. Both windows use one data folder, which is all that links
 * them.
 */
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import type { Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';

import { startModelServer } from '../peers/model-server/model-server';
import { answerAsTrialModel } from '../peers/model-server/trial-model';
import { openMainWindow, temporaryFolder } from './application.fixture';

/**
 * Changing the address returns before the page is drawn, so the button is awaited before a key is
 * pressed or a row is sought.
 */
const openTasks = async (page: Page) => {
  await page.evaluate("location.hash = '#/tasks'");
  await page.getByRole('button', { name: 'New task' }).waitFor();
};

it('makes finished work on disk of a wish and one key, and keeps it', async () => {
  const server = await startModelServer({ answer: answerAsTrialModel });
  onTestFinished(() => server.stop());
  const folder = temporaryFolder();
  const { application, page } = await openMainWindow(folder);
  const agent = {
    providerName: 'OPENAI',
    baseUrl: server.baseUrls.OPENAI_COMPATIBLE,
    apiKey: 'key',
    models: ['trial'],
    modelClassifications: { trial: ['general', 'coding', 'reasoning'] },
  };
  await page.evaluate(`orvane.invoke('provider:update', ${JSON.stringify(agent)})`);

  await openTasks(page);
  await page.keyboard.press('ControlOrMeta+n');
  await page.keyboard.type('Write a friendly page that says hello');
  await page.keyboard.press('Enter');
  const row = page.getByRole('row', { name: /Write a friendly page/ });
  // The files may be looked for only after this, since searching the disk does not wait.
  await row.getByText('Completed').waitFor();
  // The list must hold exactly one page, so a second workspace with an index would fail as well.
  const pages = globSync(join(folder, 'workspaces/*/index.html'));
  expect(pages.map((path) => readFileSync(path, 'utf8'))).toEqual([
    expect.stringMatching(/hello/i),
  ]);

  application.kill('SIGKILL');
  await application.ended;
  const again = await openMainWindow(folder);
  await openTasks(again.page);
  await again.page
    .getByRole('row', { name: /Write a friendly page/ })
    .getByText('Completed')
    .waitFor();
});
