/*
 * Runs two of the apps that come with Orvane, as a user would, and checks what leaves them. The
 * delivery works against a local git server that wants a login; the test then compares the report,
 * the repository and the stored run. The signature goes through the clipboard into an editable
 * box, where its markup is read.
 */
import { execFileSync } from 'node:child_process';

import { expect, it, onTestFinished } from 'vitest';

import { startGitServer } from '../peers/git-server';
import { addTrialAgent, invoke, openMainWindow, temporaryFolder } from './application.fixture';

it('delivers a change on a new branch, with a report that keeps the login to itself', async () => {
  const server = await startGitServer({ username: 'octo', token: 'correct-horse' });
  onTestFinished(() => server.stop());
  const { page } = await openMainWindow(temporaryFolder());
  await addTrialAgent(page);
  await page.evaluate("location.hash = '#/apps/seed-app-repository-delivery/edit'");
  await page.getByRole('button', { name: 'Run', exact: true }).click();
  const dialog = page.getByRole('dialog', { name: 'Repository Delivery' });
  // Puts the login between the "//" and the host. Only the first "//" is replaced, so the path
  // stays as it is.
  const address = server.repository.replace('//', '//octo:correct-horse@');
  await dialog.getByRole('combobox', { name: 'Repository' }).fill(address);
  await dialog.getByRole('combobox', { name: 'Branch' }).click();
  // The branches have to be read from the server first, so this option shows that the address and
  // its login work.
  await page.getByRole('option', { name: 'main' }).waitFor();
  await page.getByRole('option', { name: 'Create a new branch' }).click();
  await dialog.getByLabel('New branch name').fill('feature/hello');
  await dialog.getByLabel('Business requirement').fill('A first page that greets whoever comes.');
  await dialog.getByRole('button', { name: 'Start delivery' }).click();

  const report = dialog.frameLocator('iframe').locator('body');
  await report.getByText('Yes — created by this run').waitFor({ timeout: 60_000 });
  expect(await report.innerText()).toContain(`Address: ${server.repository}`);
  // Runs in the folder of the server, so it sees only what was really pushed there. The trim drops
  // the final line break, which leaves a single file name to compare.
  const git = (...args: string[]) =>
    execFileSync('git', args, { cwd: server.folder, encoding: 'utf8' }).trim();
  expect(git('diff', '--name-only', 'main', 'feature/hello')).toBe('index.html');
  const [{ prompt, reply }] = Object(
    await invoke(page, 'apps:runs', { id: 'seed-app-repository-delivery' }),
  );
  // Asked first, because an empty prompt and reply would pass the check for the token below
  // without proving anything.
  expect(prompt + reply).toContain('feature/hello');
  expect(prompt + reply).not.toContain('correct-horse');
});

it('copies a signature as mail programs paste it', async () => {
  const { page } = await openMainWindow(temporaryFolder());
  await page.evaluate("location.hash = '#/apps/seed-app-signature-studio/edit'");
  await page.getByRole('button', { name: 'Run', exact: true }).click();
  const dialog = page.getByRole('dialog', { name: 'Signature Studio' });
  await dialog.getByLabel('Full name').fill('Ann Example');
  await dialog.getByLabel('Job title').fill('Pilot');
  await dialog.getByRole('button', { name: 'Generate signature' }).click();
  await dialog.getByRole('button', { name: 'Copy the signature' }).click();
  await dialog.getByText('Copied').waitFor();
  // Replaces the whole page, so the box gets nothing but what the clipboard holds.
  await page.evaluate(
    'document.body.innerHTML = "<div contenteditable role=textbox style=height:99px></div>"',
  );
  const mail = page.getByRole('textbox');
  await mail.click();
  await page.keyboard.press('Control+v');
  // A browser may write the same colour in either form: hex 25, 63 and eb are 37, 99 and 235. It
  // has to stand in the cell itself, as a mail has no style sheet of the app.
  const colour = /<td[^>]*color: ?(?:#2563eb|rgb\(37, 99, 235\))[^>]*>Pilot</;
  await expect.poll(() => mail.innerHTML()).toMatch(colour);
});
