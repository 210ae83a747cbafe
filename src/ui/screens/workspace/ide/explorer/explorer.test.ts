/*
 * Tests the explorer through its panel, with a fake bridge in place of the real channels, and the
 * key table on its own. The open helper mounts the panel with a small workspace and returns
 * functions that click, press keys and change inputs, each waiting until the view has settled.
 * Tests then look at the rendered rows, the files the panel asked to open and the payloads that
 * reached the bridge. The folders variable stands for the disk: a test changes it to pretend that
 * files came or went.
 */
import { TestBed } from '@angular/core/testing';

import { IPC } from '#shared/channels';
import type { WorkspaceTreeNode } from '#shared/records/workspace';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import type { Platform } from '../../../../kit/keyboard/platform';
import { layOutLists } from '../../../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../../../services/window-bridge.fixture';
import { windowProviders } from '../../../../shell/window-providers';
import { treeKeyOf } from './entry-keys';
import { IdeFilePanelComponent } from './file-panel';

const dir = (path: string) => node(path, 'dir');
const file = (path: string) => node(path, 'file');
function node(path: string, type: WorkspaceTreeNode['type']): WorkspaceTreeNode {
  // The name is the last part of the path: 'src/lib/b.ts' is shown as 'b.ts'.
  return { path, name: path.split('/').at(-1) ?? '', type };
}

describe('qx-ide-file-panel', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let restoreLayout: () => void;
  let folders: Record<string, WorkspaceTreeNode[]>;

  beforeEach(() => {
    bridge = installFakeBridge();
    restoreLayout = layOutLists();
    // Only the levels below the top are kept here; the top level goes in through the tree input.
    folders = { src: [dir('src/lib'), file('src/a.ts')], 'src/lib': [file('src/lib/b.ts')] };
    bridge.accept(IPC.task.writeFile);
    // A folder that isn't in the record is answered with an empty list, not with an error.
    bridge.answer(IPC.task.treeChildren, (payload) => ({
      nodes: folders[Object(payload).path] ?? [],
      truncated: false,
    }));
  });
  afterEach(() => {
    bridge.remove();
    restoreLayout();
  });

  async function open() {
    TestBed.configureTestingModule({ providers: windowProviders });
    const fixture = TestBed.createComponent(IdeFilePanelComponent);
    const { nativeElement: panel, componentRef } = fixture;
    // The panel must be in the document, or focus would not reach its elements and
    // document.activeElement could not be checked.
    document.body.append(panel);
    const opened: string[] = [];
    fixture.componentInstance.nodeClicked.subscribe(({ path }) => opened.push(path));
    const settle = async () => {
      // A timer runs after the promise callbacks that are already waiting, so answers of the
      // bridge are taken in before the view is awaited.
      await new Promise((resolve) => setTimeout(resolve));
      await fixture.whenStable();
    };
    const set = async (name: string, value: unknown) => {
      componentRef.setInput(name, value);
      await settle();
    };
    // Set without waiting, so that the panel first sees the task and its tree together.
    componentRef.setInput('taskId', 'T1');
    await set('tree', [dir('src'), file('readme.md')]);
    const rows = () => [...panel.querySelectorAll('[role=treeitem]')] as HTMLElement[];
    const names = () => rows().map((row) => row.querySelector('.name')?.textContent);
    const row = (name: string) => rows()[names().indexOf(name)];
    return {
      panel,
      opened,
      settle,
      set,
      names,
      row,
      async click(name: string) {
        // A name without a row is passed over in silence; the test then fails at its next
        // expectation.
        row(name)?.click();
        await settle();
      },
      async press(key: string, more: KeyboardEventInit = {}) {
        const event = new KeyboardEvent('keydown', { key, bubbles: true, ...more });
        // Sent to the tree itself, because onKey ignores events that come from an element inside
        // it.
        panel.querySelector('[role=tree]').dispatchEvent(event);
        await settle();
      },
    };
  }

  it('lists folders when they are opened, and forgets those that are gone', async () => {
    const { click, names, set } = await open();
    await click('src');
    await click('lib');
    expect(names()).toEqual(['src', 'lib', 'b.ts', 'a.ts', 'readme.md']);
    // Now 'src' holds only a new file, and 'src/lib' would be listed as empty. The same task with
    // a new tree makes the explorer list its open folders again, and 'lib' goes because its parent
    // no longer names it.
    folders = { src: [file('src/new.ts')] };
    await set('tree', [dir('src'), file('readme.md')]);
    expect(names()).toEqual(['src', 'new.ts', 'readme.md']);
  });

  it('says that the folder has gone, not that the task wrote no files', async () => {
    const { panel, set } = await open();
    // The task stays the same, so the empty tree replaces the one shown before.
    await set('tree', []);
    expect(panel.textContent).toContain('No workspace files');
    await set('missingFolder', '/home/me/project');
    expect(panel.textContent).toContain('/home/me/project was moved, renamed or deleted.');
    expect(panel.textContent).not.toContain('No workspace files');
  });

  it('is walked and opened with the keyboard', async () => {
    const { press, names, opened, panel } = await open();
    // Nothing is selected yet, so the first arrow, whichever way it points, lands on the first
    // row, 'src'. The right arrow then opens it.
    await press('ArrowUp');
    await press('ArrowRight');
    expect(names()).toEqual(['src', 'lib', 'a.ts', 'readme.md']);
    // From 'src' the selection goes to 'lib' and then to 'a.ts'.
    await press('ArrowDown');
    await press('ArrowDown');
    await press('Enter');
    expect(opened).toEqual(['src/a.ts']);
    // A file can't be closed, so the left arrow selects the folder that holds it.
    await press('ArrowLeft');
    expect(panel.querySelector('[aria-selected=true]').textContent).toContain('src');
  });

  it('creates a file where the selection is, and never over another one', async () => {
    const { panel, click, settle, opened } = await open();
    // The click selects the folder as well as opening it, which makes it the place for the new
    // file.
    await click('src');
    panel.querySelector('[aria-label="New File"]').click();
    await settle();
    const field: HTMLInputElement = panel.querySelector('input');
    expect(document.activeElement).toBe(field);
    // The outer spaces are dropped and the name may contain folders: below 'src' this becomes
    // 'src/deep/c.ts'.
    field.value = ' deep/c.ts ';
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    await settle();
    expect(bridge.payloadsOf(IPC.task.writeFile)).toEqual([
      { id: 'T1', path: 'src/deep/c.ts', content: '', isNew: true },
    ]);
    expect(opened).toEqual(['src/deep/c.ts']);
  });

  it('deletes to the trash, and for good only when the user hears of it', async () => {
    const { click, press, settle } = await open();
    const questions: string[] = [];
    // push returns the new length, which is at least 1, so this notes each question and answers
    // yes to it.
    TestBed.inject(ConfirmService).confirm = async ({ message }) => questions.push(message) > 0;
    bridge.answer(IPC.task.deleteFile, (payload) => {
      // Only the first try asks for the trash. Its failure leads to the second question, and the
      // second request goes out without toTrash.
      if (Object(payload).toTrash) throw new Error('This disk has no trash.');
      return { path: 'readme.md' };
    });
    await click('readme.md');
    await press('Delete');
    await settle();
    expect(questions).toEqual([
      "Are you sure you want to delete 'readme.md'? It goes to the trash.",
      expect.stringContaining("This disk has no trash.\n\nYou can delete 'readme.md' for good."),
    ]);
    expect(bridge.payloadsOf(IPC.task.deleteFile)).toEqual([
      { id: 'T1', path: 'readme.md', toTrash: true },
      { id: 'T1', path: 'readme.md' },
    ]);
  });

  it('moves what was cut, and the editor follows the file that it shows', async () => {
    bridge.answer(IPC.task.moveEntry, () => ({ oldPath: 'readme.md', newPath: 'src/readme.md' }));
    const { click, press, row, set, opened } = await open();
    await set('activePath', 'readme.md');
    await click('readme.md');
    await press('x', { ctrlKey: true });
    expect(row('readme.md')?.classList).toContain('cut');
    // The selection moves from 'readme.md' up to 'src', which becomes the target of the paste.
    await press('ArrowUp');
    await press('v', { ctrlKey: true });
    expect(bridge.payloadsOf(IPC.task.moveEntry)).toEqual([
      { id: 'T1', path: 'readme.md', targetDir: 'src' },
    ]);
    // The first entry comes from the click, the second from the move, since the moved file was the
    // active one.
    expect(opened).toEqual(['readme.md', 'src/readme.md']);
    expect(row('readme.md')?.classList).not.toContain('cut');
  });
});

// The rows with 'C' and 'ç' show that Alt combinations go by the place of the key, whatever letter
// it writes. Ctrl+C on a Mac gives nothing, because Ctrl is not the primary modifier there.
it.each<[Platform, KeyboardEventInit, string | undefined]>([
  ['linux', { key: 'Enter' }, 'open'],
  ['linux', { key: 'F2' }, 'rename'],
  ['linux', { key: 'Delete' }, 'delete'],
  ['linux', { key: 'C', code: 'KeyC', altKey: true, shiftKey: true }, 'copyPath'],
  ['linux', { key: 'c', ctrlKey: true }, 'copy'],
  ['mac', { key: 'Enter' }, 'rename'],
  ['mac', { key: 'Backspace', metaKey: true }, 'delete'],
  ['mac', { key: 'ç', code: 'KeyC', altKey: true, metaKey: true }, 'copyPath'],
  ['mac', { key: 'c', ctrlKey: true }, undefined],
  ['mac', { key: 'F2' }, undefined],
])('on %s, %j asks for %s', (platform, keys, action) => {
  expect(treeKeyOf(new KeyboardEvent('keydown', keys), platform)).toBe(action);
});
