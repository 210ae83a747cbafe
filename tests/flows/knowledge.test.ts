/*
 * Adds one document twice under the same path through a running window, then searches it. Each
 * drop goes through the browser's own drag events and is confirmed by key. The search comes after
 * the model server has stopped, so it can only use what was kept from the two drops. The server
 * has to start first, since its address goes into the stored agent.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, it, onTestFinished } from 'vitest';

import { startModelServer } from '../peers/model-server/model-server';
import { answerAsTrialModel } from '../peers/model-server/trial-model';
import { openMainWindow, temporaryFolder } from './application.fixture';

it('knows a file that is dropped again, and finds it without its model', async () => {
  const server = await startModelServer({ answer: answerAsTrialModel });
  onTestFinished(() => server.stop());
  const folder = temporaryFolder();
  const { page } = await openMainWindow(folder);
  const agent = {
    providerName: 'OLLAMA',
    baseUrl: server.baseUrls.OLLAMA_NATIVE,
    models: ['nomic-embed-text'],
    modelClassifications: { 'nomic-embed-text': ['embedding'] },
  };
  await page.evaluate(`orvane.invoke('provider:update', ${JSON.stringify(agent)})`);
  await page.evaluate("location.hash = '#/knowledge'");
  await page.getByText('Add a document').waitFor();

  const file = join(folder, 'Travel rules.md');
  const browser = await page.context().newCDPSession(page);
  // The second call overwrites the same path, so it brings a changed file and not another one. The
  // path must show and vanish again before the call returns, or the next drop would meet a
  // confirmation that is still open.
  const takeIn = async (text: string) => {
    writeFileSync(file, text);
    const data = { items: [], files: [file], dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await browser.send('Input.dispatchDragEvent', { type, x: 600, y: 400, data });
    }
    await page.getByText(file).waitFor();
    await page.keyboard.press('Enter');
    await page.getByText(file).waitFor({ state: 'detached' });
  };
  await takeIn('Trips are paid by the zebra card.');
  await takeIn('Trips are paid by the flamingo account.');
  expect(await page.getByLabel('Select Travel rules.md').count()).toBe(1);

  await server.stop();
  await page.getByRole('button', { name: 'Find passages' }).click();
  await page.locator('input:focus').waitFor();
  await page.keyboard.type('flamingo or zebra?');
  await page.keyboard.press('Enter');
  await page.getByText('Trips are paid by the flamingo account.').waitFor();
  // The question names both words, so an old passage would match as well. This count does not
  // wait, and is of use only after the line above has seen the results.
  expect(await page.getByText('zebra card').count()).toBe(0);
});
