/*
 * Installs a runtime and a model through the agent form, ends the application, and then asks the
 * runtime itself whether the model is there. The publisher supplies the environment for the
 * installation, and a free port keeps this runtime apart from another on the machine. The log in
 * the data folder links the parts: it shows that the runtime still writes, and holds its process
 * number.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, it, onTestFinished } from 'vitest';

import { freePort } from '../../src/main/workspaces/run/ports';
import { startPublisher } from '../peers/local-runtime/publisher';
import { openMainWindow, temporaryFolder } from './application.fixture';

// The stand-in for the runtime comes with the script for Linux only, which a plain user cannot run.
const canInstall = process.platform === 'linux' && process.getuid?.() === 0;

it.runIf(canInstall)('installs a runtime and a model, which outlive Orvane', async () => {
  const publisher = await startPublisher();
  onTestFinished(() => publisher.stop());
  const folder = temporaryFolder();
  const home = join(folder, 'home');
  mkdirSync(home);
  const baseUrl = `http://127.0.0.1:${await freePort()}`;
  const environment = { ...publisher.environment, HOME: home, OLLAMA_HOST: baseUrl };
  const { application, page } = await openMainWindow(folder, environment);
  const errors = () => readFileSync(join(folder, 'logs/ollama-errors.txt'), 'utf8');
  const agent = {
    providerName: 'OLLAMA',
    baseUrl,
    models: ['gone:1b'],
    modelClassifications: { 'gone:1b': ['general'] },
  };
  await page.evaluate(`orvane.invoke('provider:update', ${JSON.stringify(agent)})`);
  // Takes the last match, since a button with the same name can also lie further up in the page.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();

  await page.evaluate("location.hash = '#/agents'");
  try {
    await page.getByRole('group', { name: /ollama/i }).press('Enter');
    await press('Auto-install local Ollama');
    await press('Install Gemma 2 (2B)');
    await page.getByText('pulling layers').waitFor();
    // Cancelling in the middle of the download and pressing the same button again shows that a
    // broken-off installation can be started anew.
    await press('Cancel the installation of Gemma 2 (2B)');
    await press('Install Gemma 2 (2B)');
    await press('Save classification');
    await press('Update Agent');
    await page.getByText('gemma2:2b').first().waitFor();

    application.kill('SIGTERM');
    await application.ended;
    // Measured after the application has ended, so that growth from here on can only come from the
    // runtime answering the request below.
    const logged = errors().length;
    const answer = await fetch(`${baseUrl}/api/tags`);
    expect(await answer.json()).toMatchObject({ models: [{ name: 'gemma2:2b' }] });
    expect(errors().length).toBeGreaterThan(logged);
  } finally {
    // The runtime outlives the application, so nothing else here would end it. Its number is read
    // from the log, even when a step above has failed.
    process.kill(Number(/pid (\d+)/.exec(errors())?.[1]));
  }
});
