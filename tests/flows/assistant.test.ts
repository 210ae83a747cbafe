/*
 * Talks to the assistant through the page, with the trial model behind it. One test stops an
 * answer, restarts the application on the same folder and goes on in the conversation it finds
 * there. The other starts a workflow from a chat, leaves that chat while the run waits for
 * approval, approves by a command, and returns through the history to find the result.
 */
import { expect, it } from 'vitest';

import { sampleStep, sampleWorkflow } from '../../src/shared/workflow/samples';
import { addTrialAgent, invoke, openMainWindow, temporaryFolder } from './application.fixture';

it('keeps a question whose answer was stopped, and answers the next one', async () => {
  const folder = temporaryFolder();
  const first = await openMainWindow(folder);
  await addTrialAgent(first.page);
  await first.page.evaluate("location.hash = '#/assistant'");
  await first.page.getByLabel('Message', { exact: true }).fill('Tell a long story');
  await first.page.keyboard.press('Enter');
  // The answer must have begun, or there would be nothing to stop.
  await first.page.getByText('word0 word1').waitFor();
  await first.page.getByRole('button', { name: 'Stop the answer' }).click();
  await first.page.getByText('Stopped before').waitFor();
  // Unlike SIGKILL, this signal can be handled, so the application may close in order. Its end is
  // awaited before the folder is used again.
  first.application.kill('SIGTERM');
  await first.application.ended;

  const { page } = await openMainWindow(folder);
  await page.evaluate("location.hash = '#/assistant'");
  // Narrows the search to the messages, as the text of a question can also name its chat in the
  // history.
  const conversation = page.getByRole('region', { name: 'Conversation' });
  await conversation.getByText('Tell a long story').waitFor();
  await page.getByLabel('Message', { exact: true }).fill('Draw a page');
  await page.keyboard.press('Enter');
  await conversation.locator('qx-html-canvas').getByText('Sales by month').waitFor();
});

it('runs a workflow from a chat, which gets the result while another is open', async () => {
  const { page } = await openMainWindow(temporaryFolder());
  await addTrialAgent(page);
  // The chat message becomes the prompt, so "Write to Ada" renders as "Dear Write to Ada".
  const templates = [
    { id: 'a', format: 'markdown', template: 'Dear {{ prompt }}', outputPath: 'letter.md' },
  ];
  const workflow = sampleWorkflow([
    sampleStep('Write', 'TEMPLATE_RENDER', { templates }),
    sampleStep('Ask', 'HUMAN_APPROVAL', { message: 'Is the letter right?' }),
  ]);
  await invoke(page, 'workflow:create', { workflow });
  await page.evaluate("location.hash = '#/assistant'");
  await page.getByRole('button', { name: 'Add context' }).click();
  await page.getByRole('menuitem', { name: 'Workflow' }).click();
  await page.getByRole('menuitemradio', { name: /^Sample/ }).click();
  await page.getByLabel('Message', { exact: true }).fill('Write to Ada');
  await page.keyboard.press('Enter');
  // Once the button is there, the run waits for its approval, so the list of pending approvals
  // below is not empty.
  await page.getByRole('button', { name: 'Approve and continue' }).waitFor();

  await page.getByRole('button', { name: 'New Chat' }).first().click();
  await page.getByRole('heading', { name: 'How can Orvane help you today?' }).waitFor();
  const [{ taskId, workItemId }] = Object(await invoke(page, 'workflow:pendingApprovals', {}));
  // The button is in the chat that was just left, so the approval goes by command and the run ends
  // while the new chat is open.
  await invoke(page, 'workflow:approveStep', { taskId, workItemId });
  await expect
    .poll(async () => Object(await invoke(page, 'task:get', { id: taskId })).status)
    .toBe('COMPLETED');
  await page.getByRole('button', { name: 'History' }).click();
  // The chat is listed under its first message.
  await page.getByRole('button', { name: 'Write to Ada', exact: true }).click();
  await page.getByRole('link', { name: 'Open task' }).waitFor();
  await page.getByText('Dear').first().waitFor();
});
