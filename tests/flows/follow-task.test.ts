/*
 * Follows one task through two windows of the same application, from the agent's request to the
 * finished answer. The trial model plays the agent, whose step has to ask before it goes on, and a
 * human approval comes after it. The request must show up in both windows, and one answer must
 * clear it from both.
 */
import { expect, it, onTestFinished } from 'vitest';

import { sampleStep, sampleWorkflow } from '../../src/shared/workflow/samples';
import { startModelServer } from '../peers/model-server/model-server';
import { answerAsTrialModel } from '../peers/model-server/trial-model';
import { invoke, openMainWindow, temporaryFolder } from './application.fixture';

it('shows what an agent asks in every window, and is content with one answer', async () => {
  const server = await startModelServer({ answer: answerAsTrialModel });
  onTestFinished(() => server.stop());
  const folder = temporaryFolder();
  // A folder to open makes a second window.
  const { page } = await openMainWindow(folder, {}, [temporaryFolder()]);
  await invoke(page, 'provider:update', {
    providerName: 'OPENAI',
    baseUrl: server.baseUrls.OPENAI_COMPATIBLE,
    apiKey: 'key',
    models: ['trial'],
    modelClassifications: { trial: ['general', 'coding'] },
  });
  const workflow = sampleWorkflow([
    sampleStep('Write', 'AGENTIC_CODING', { goal: 'Make a page.', approvalMode: 'review' }),
    sampleStep('Publish', 'HUMAN_APPROVAL', { message: 'Publish the page?' }),
  ]);
  await invoke(page, 'workflow:create', { workflow });

  // The id that sampleWorkflow gives its workflow.
  const task = await invoke(page, 'task:create', { name: 'A page', workflowId: 'sample' });
  await page.evaluate(`location.hash = '#/tasks/${Object(task).id}'`);
  // A function, not a list, because the second window may open later: each poll looks at the pages
  // anew.
  const windows = () =>
    page
      .context()
      .pages()
      .filter((each) => each.url().includes('#/'));
  await expect.poll(windows).toHaveLength(2);
  const requests = windows().map((each) =>
    each.getByRole('group', { name: 'Agent approval request' }),
  );
  // Both windows have to show the request before it is answered, or its absence afterwards would
  // prove nothing.
  for (const request of requests) await request.getByText('index.html', { exact: true }).waitFor();
  // Answered in one window only; the other has to drop the request without a click.
  await requests[1]?.getByRole('button', { name: 'Allow once' }).click();
  for (const request of requests) await request.waitFor({ state: 'detached' });

  await page.getByLabel('Note').fill('Well done.');
  await page.getByRole('button', { name: 'Approve' }).click();
  await page.getByRole('heading', { name: 'Answer' }).waitFor();
  await page.getByRole('button', { name: /^index\.html/ }).waitFor();
});
