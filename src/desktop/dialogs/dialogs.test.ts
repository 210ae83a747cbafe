/*
 * Tests the file dialogs and the message box from end to end: esbuild builds their page, Chromium
 * shows it, and key presses and clicks play the user. `openPanel` takes the host's place, passing
 * messages both ways between the page and the dialog code, and leaves the newest page in the
 * shared `page`. A test starts a dialog without awaiting it, waits for that page, acts on it and
 * only then awaits the answer. One browser and one build serve all tests, while the home folder is
 * made afresh for each.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { build } from 'esbuild';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';

import type { Panel, PanelOptions } from '../host-context';
import { createEventSource } from '../system/event-source';
import { createDialogs } from './dialogs';

const folder = mkdtempSync(join(tmpdir(), 'orvane-dialogs-'));
const home = join(folder, 'home');
const documents = join(home, 'Documents');
let browser: Browser;
/** The page of the dialog that was opened last. */
let page: Page | undefined;

/**
 * `beforeEach` clears only `home`, so what lies directly in `folder`, such as the built page,
 * lasts for the whole run.
 */
const folders = { userData: folder, home, documents, temporary: folder, resources: folder };
/**
 * Nothing opens here yet: `openPanel` uses `browser` only once a test asks for a dialog, and by
 * then `beforeAll` has set it.
 */
const dialogs = createDialogs({ openPanel }, folders, folder);

beforeAll(async () => {
  // Gives `dialog-page.js` and `dialog-page.css` in `folder`, the two names that `dialogDocument`
  // reads from its page folder.
  await build({
    entryPoints: ['ts', 'css'].map((ending) =>
      join(import.meta.dirname, `page/dialog-page.${ending}`),
    ),
    bundle: true,
    outdir: folder,
  });
  browser = await chromium.launch({
    executablePath: process.env.ORVANE_BROWSER ?? '/usr/bin/chromium',
    args: ['--no-sandbox'],
  });
});

afterAll(async () => {
  await browser.close();
  rmSync(folder, { recursive: true });
});

beforeEach(() => {
  // Otherwise the wait for a page would end at once with the closed one of the test before.
  page = undefined;
  rmSync(home, { recursive: true, force: true });
  mkdirSync(join(documents, 'Reports'), { recursive: true });
  // The names cover the cases: "plan 2" and "plan 10" tell natural order from plain text order,
  // the picture fails a filter for notes, and the leading dot hides a file.
  for (const name of ['notes.md', 'plan 2.md', 'plan 10.md', 'photo.png', '.hidden.md']) {
    writeFileSync(join(documents, name), '');
  }
});

/** Shows the page of a panel as the host does, in a browser that draws nothing. */
async function openPanel({ html }: PanelOptions): Promise<Panel> {
  const messages = createEventSource<unknown>();
  const closed = createEventSource();
  const opened = await browser.newPage();
  // This and the init script must be in place before `goto`, because the page's own script may use
  // `panel` as soon as it runs. Messages cross as JSON text in this direction.
  await opened.exposeFunction('tellHost', (text: string) => messages.emit(JSON.parse(text)));
  await opened.addInitScript('panel = { send: (message) => tellHost(JSON.stringify(message)) }');
  // Answers every request with the dialog's HTML, so the made-up host name needs no server.
  await opened.route('**/*', (route) => route.fulfill({ contentType: 'text/html', body: html }));
  await opened.goto('http://panel.test/');
  opened.on('close', () => closed.emit());
  // Set only after `goto`, so whoever sees `page` defined finds a document that has loaded.
  page = opened;
  return {
    // A message can meet a page that has just closed; without the catch, that would be an
    // unhandled rejection and fail the run.
    send: (message) =>
      void opened.evaluate(`panel.onMessage(${JSON.stringify(message)})`).catch(() => {}),
    onMessage: messages.on,
    onClosed: closed.on,
    focus() {},
    close: () => void opened.close(),
  };
}

/** The step that ends a dialog: its page can be gone before the key or button comes up again. */
const leave = (step: Promise<void>) => step.catch(() => {});

/** The page of the dialog, once it lists its folder. */
async function listing(): Promise<Page> {
  // Needs a folder with at least one entry, since an empty one has no option to wait for.
  await vi.waitFor(() => expect(page).toBeDefined());
  await page!.getByRole('option').first().waitFor();
  return page!;
}

describe('choosing files', () => {
  it('lists what fits, in natural order, and takes what the user types the beginning of', async () => {
    // The ending is in capitals while the files end in "md", so the match must ignore case.
    // Folders stay listed whatever the filter.
    const filters = [{ name: 'Notes', extensions: ['MD'] }];
    const chosen = dialogs.open({ choose: 'files', startFolder: documents, filters });
    const dialog = await listing();
    const names = dialog.locator('.row .name');
    expect(await names.allTextContents()).toEqual([
      'Reports',
      'notes.md',
      'plan 2.md',
      'plan 10.md',
    ]);
    await dialog.keyboard.press('Control+h');
    expect(await names.allTextContents()).toContain('.hidden.md');
    // At once: a busy machine would make pauses, after which a new search begins.
    await dialog.evaluate(`for (const key of 'plan 1') {
      document.activeElement.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    }`);
    await leave(dialog.keyboard.press('Enter'));
    expect(await chosen).toEqual([join(documents, 'plan 10.md')]);
  });

  it('takes several, but no folder among them', async () => {
    const chosen = dialogs.open({ choose: 'files', startFolder: documents, several: true });
    const dialog = await listing();
    // Without a filter the order is Reports, notes.md, photo.png, plan 2.md, plan 10.md. Home and
    // two steps down select the first three, and the answer leaves out Reports.
    await dialog.keyboard.press('Home');
    for (let step = 0; step < 2; step++) await dialog.keyboard.press('Shift+ArrowDown');
    await leave(dialog.keyboard.press('Control+Enter'));
    expect(await chosen).toEqual([join(documents, 'notes.md'), join(documents, 'photo.png')]);
  });

  it('goes back to the folder before, and forward again', async () => {
    const chosen = dialogs.open({ choose: 'files', startFolder: documents });
    const dialog = await listing();
    await dialog.getByRole('option', { name: 'Reports' }).dblclick();
    const empty = dialog.getByText('This folder is empty');
    await empty.waitFor();
    await dialog.getByRole('button', { name: 'Back' }).click();
    await dialog.getByRole('option', { name: 'Reports' }).waitFor();
    await dialog.getByRole('button', { name: 'Forward' }).click();
    await empty.waitFor();
    await leave(dialog.keyboard.press('Escape'));
    expect(await chosen).toEqual([]);
  });

  it('finds its way by path, says what is wrong with one, and can be left', async () => {
    // Neither "gone" nor "deeper" exists, so the dialog must climb two levels and list Documents.
    const chosen = dialogs.open({ choose: 'files', startFolder: join(documents, 'gone/deeper') });
    const dialog = await listing();
    await dialog.keyboard.type('/nowhere');
    await dialog.keyboard.press('Enter');
    await dialog.getByText('"/nowhere" does not exist.').waitFor();
    // "~" leads to the home folder, whose only entry is Documents.
    await dialog.keyboard.type('~');
    await dialog.keyboard.press('Enter');
    await dialog.getByRole('option', { name: 'Documents' }).waitFor();
    await leave(dialog.keyboard.press('Escape'));
    expect(await chosen).toEqual([]);
  });
});

it('chooses the folder that the user has just made', async () => {
  const chosen = dialogs.open({ choose: 'folder', startFolder: documents, newFolder: true });
  const dialog = await listing();
  await dialog.keyboard.press('Control+Shift+N');
  await dialog.keyboard.type('Fresh');
  await dialog.keyboard.press('Enter');
  // The new folder is shown once it is made, so Choose takes it without anything being selected in
  // it.
  await dialog.getByText('This folder is empty').waitFor();
  await leave(dialog.getByRole('button', { name: 'Choose' }).click());
  expect(await chosen).toEqual([join(documents, 'Fresh')]);
  expect(existsSync(join(documents, 'Fresh'))).toBe(true);
});

it('saves over a file only when the user agrees, and completes the name', async () => {
  const save = () =>
    dialogs.save({
      proposedPath: join(documents, 'notes.md'),
      filters: [{ name: 'Notes', extensions: ['md'] }],
    });
  let chosen = save();
  let dialog = await listing();
  await dialog.keyboard.press('Enter');
  await dialog.getByRole('button', { name: 'Replace' }).waitFor();
  // The focus is on the way out.
  await dialog.keyboard.press('Enter');
  // The ".2" must not pass for an ending: the filter's "md" is still added.
  await dialog.getByRole('textbox', { name: 'Name' }).fill('version 1.2');
  await leave(dialog.keyboard.press('Enter'));
  expect(await chosen).toBe(join(documents, 'version 1.2.md'));

  // The first dialog's page is still in `page`, and `listing` would return that one.
  page = undefined;
  chosen = save();
  dialog = await listing();
  await dialog.keyboard.press('Enter');
  await leave(dialog.getByRole('button', { name: 'Replace' }).click());
  expect(await chosen).toBe(join(documents, 'notes.md'));
});

it.each([
  ['Enter', { button: 1, checked: true }],
  ['Escape', { button: 0, checked: true }],
  ['closing', { button: 0, checked: false }],
])('answers a message box by %s', async (way, expected) => {
  // Both the default and the cancel button differ from what the other would answer, so Enter and
  // Escape can't be confused. Closing the page sends no answer, which is why the ticked checkbox
  // is lost and `checked` is false.
  const answer = dialogs.message({
    title: 'Orvane',
    message: 'Import <b>this</b>?',
    buttons: ['Cancel', 'Import'],
    defaultButton: 1,
    cancelButton: 0,
    checkbox: 'Do not ask again',
  });
  // `listing` is of no use here, as a message box has no options to wait for.
  await vi.waitFor(() => expect(page).toBeDefined());
  // The tags must appear as plain characters, which shows that the message is not read as markup.
  await page!.getByRole('heading', { name: 'Import <b>this</b>?' }).waitFor();
  await page!.getByRole('checkbox').check();
  if (way === 'closing') await page!.close();
  else await leave(page!.keyboard.press(way));
  expect(await answer).toEqual(expected);
});
