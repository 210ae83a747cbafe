/*
 * Drives the editor area through a small host component, with a fake bridge for the file requests
 * and a plain record as the disk. The tests open files through the component's own methods, type
 * through CodeMirror, and check the page, the record or the payloads that the bridge has received.
 * `open` builds the component and returns the helpers for this. localStorage is cleared before
 * each test but not between two calls of `open` in one, which is what the tests of restoring rely
 * on.
 */
import { Component, signal, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { EditorView } from '@codemirror/view';

import type { WorkspaceFileView } from '#shared/records/workspace';

import { prepareEditors } from '../../../kit/code-editor/code-editor.fixture';
import { layOutLists } from '../../../kit/list/list-view.fixture';
import { ToastService } from '../../../services/toast';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { IdeWorkspaceService } from '../ide/ide-workspace';
import { IdeEditorAreaComponent } from './editor-area';

/** As the workspace does it: the file that the editor asks for becomes the active one. */
@Component({
  imports: [IdeEditorAreaComponent],
  providers: [IdeWorkspaceService],
  template: `<qx-ide-editor-pane
    taskId="TK1"
    [activePath]="path()"
    (activePathChange)="path.set($event)"
    (fileMissing)="missing.push($event)"
  />`,
})
class WorkspaceComponent {
  readonly path = signal<string | null>(null);
  /**
   * A plain array will do, since the template only pushes to it and never shows it.
   */
  readonly missing: string[] = [];
  readonly editor = viewChild.required(IdeEditorAreaComponent);
}

describe('qx-ide-editor-pane', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  /** What lies on disk, by path. */
  let disk: Record<string, string>;
  /** Holds reading back until it is called. */
  let letRead: (() => void) | undefined;
  let restoreLayout: () => void;

  beforeAll(prepareEditors);
  beforeEach(() => {
    // Drafts are kept here under a key with the task id, and the tests share the id TK1. Without
    // this, one test would start with what another had not saved.
    localStorage.clear();
    restoreLayout = layOutLists();
    bridge = installFakeBridge();
    // Most contents repeat the name, so the text in view tells which file it is. The last file has
    // CRLF line ends, for the test of saving.
    disk = { 'a.ts': 'a', 'b.ts': 'b', 'c.ts': 'c', 'windows.txt': 'one\r\ntwo\r\n' };
    bridge.answer('task:readFile', async (payload) => {
      const { path, encoding = 'utf-8' }: { path: string; encoding?: string } = Object(payload);
      // Taken before the wait below, so a read that is held answers with what lay on disk when it
      // was asked for.
      const content = disk[path];
      // A read waits only if a test has set `letRead` before. The promise then puts its own
      // resolver there, so the test's call of `letRead` lets this read go on. There is room for
      // one resolver, so a test should hold one read at a time.
      if (letRead) await new Promise<void>((resolve) => (letRead = resolve));
      if (content === undefined) throw new Error('File not found.');
      const view: Omit<WorkspaceFileView, 'encoding'> = {
        path,
        content,
        size: content.length,
        kind: 'text',
        mime: 'text/plain',
        truncated: false,
        editable: true,
      };
      // The encoding comes back as it was asked for; the content is the same in each.
      return { ...view, encoding };
    });
    bridge.answer('lang:diagnostics', () => []);
    // Later reads see what was written. The encoding is not looked at here, so tests check it in
    // the payloads.
    bridge.answer('task:writeFile', (payload) => {
      const { path, content }: { path: string; content: string } = Object(payload);
      disk[path] = content;
      return { path };
    });
  });
  afterEach(() => {
    // A test that fails while it holds a read would otherwise hold those of the next one too.
    letRead = undefined;
    restoreLayout();
    bridge.remove();
  });

  // Can be called twice in one test if `TestBed.resetTestingModule()` comes in between, as a test
  // module in use cannot be configured again. The disk and localStorage carry over to the second
  // call.
  async function open() {
    TestBed.configureTestingModule({ providers: windowProviders });
    const fixture = TestBed.createComponent(WorkspaceComponent);
    const page: HTMLElement = fixture.nativeElement;
    document.body.append(page);
    // A finished read can set off further work, so one wait may be too short. Three rounds each
    // give timers 10 ms and then let Angular finish.
    const settle = async () => {
      for (let round = 0; round < 3; round++) {
        await new Promise((resolve) => setTimeout(resolve, 10));
        await fixture.whenStable();
      }
    };
    await settle();
    const workspace = fixture.componentInstance;
    // Looks through the whole document, since a dialog need not lie inside the component. The
    // button is searched for anew at each try, as it may appear late, and the label names it when
    // the wait fails.
    const click = async (label: string) => {
      const button = () =>
        [...document.querySelectorAll('button')].find(
          (each) => each.textContent.trim() === label || each.ariaLabel === label,
        );
      await vi.waitFor(() => expect(button(), label).toBeDefined());
      button()?.click();
      await settle();
    };
    return {
      page,
      workspace,
      settle,
      click,
      async openFile(path: string, preview = false) {
        await workspace.editor().openFile(path, { preview });
        await settle();
      },
      /** Puts the text in place of the first line. */
      async write(text: string) {
        const content = () => page.querySelector<HTMLElement>('.cm-content');
        // The editor is loaded on demand, so its element may not be there at first.
        const view = EditorView.findFromDOM(await vi.waitUntil(content));
        view?.dispatch({ changes: { from: 0, to: view.state.doc.line(1).to, insert: text } });
        await settle();
      },
      /** Each with "*" for unsaved changes, and in brackets while it is only looked at. */
      tabs: () =>
        [...page.querySelectorAll('.tab')].map((tab) => {
          const name = tab.querySelector('.name')?.textContent ?? '';
          // The star goes inside the brackets, so a tab with both marks would read "(a.ts*)".
          const text = tab.classList.contains('modified') ? `${name}*` : name;
          return tab.classList.contains('preview') ? `(${text})` : text;
        }),
      // A line break at the end of the text shows as one more, empty line, so "one\ntwo\n" comes
      // back with its last break.
      text: () => [...page.querySelectorAll('.cm-line')].map((line) => line.textContent).join('\n'),
      question: () => document.querySelector('qx-confirm-dialog')?.textContent ?? '',
    };
  }

  it('keeps one tab for files that are only looked at', async () => {
    const { openFile, tabs, text, workspace } = await open();
    await openFile('a.ts', true);
    await openFile('b.ts', true);
    expect(tabs()).toEqual(['(b.ts)']);
    // As after each change on disk.
    disk['b.ts'] = 'from an agent';
    await workspace.editor().reloadOpenFiles();
    await vi.waitFor(() => expect(text()).toBe('from an agent'));
    expect(tabs()).toEqual(['(b.ts)']);
    // Opened without `preview`, the tab that is there becomes a lasting one, and c.ts has to take
    // a new tab.
    await openFile('b.ts');
    await openFile('c.ts', true);
    expect(tabs()).toEqual(['b.ts', '(c.ts)']);
    await vi.waitFor(() => expect(text()).toBe('c'));
    expect(workspace.path()).toBe('c.ts');
    // The four are a.ts, b.ts, b.ts once more for the reload, and c.ts. Opening b.ts the second
    // time reads nothing.
    expect(bridge.payloadsOf('task:readFile')).toHaveLength(4);
  });

  it('lets a tab follow its file with all that is not saved', async () => {
    const { openFile, write, tabs, workspace, settle } = await open();
    await openFile('a.ts');
    await openFile('b.ts');
    await write('mine');
    workspace.editor().followMove('b.ts', 'lib/new.ts');
    await settle();
    expect([tabs(), workspace.path()]).toEqual([['a.ts', 'new.ts*'], 'lib/new.ts']);
    // Moving a folder must reach the files in it: lib/new.ts becomes src/new.ts, as the path of
    // the save below shows.
    workspace.editor().followMove('lib', 'src');
    await settle();
    await workspace.editor().saveActiveFile();
    expect(disk['src/new.ts']).toBe('mine');
    // Nothing was written to the old path; only the tab has moved.
    expect(disk['b.ts']).toBe('b');
  });

  it('says which file is gone, and goes back to one that is there', async () => {
    const { openFile, tabs, workspace } = await open();
    await openFile('a.ts');
    // The record has no such path, so the fake read throws.
    await openFile('src/gone.ts');
    expect(TestBed.inject(ToastService).toasts()).toMatchObject([
      {
        title: 'File No Longer Exists',
        body: 'gone.ts was deleted or moved. The Explorer has been refreshed.',
      },
    ]);
    expect(workspace.missing).toEqual(['src/gone.ts']);
    expect(workspace.path()).toBe('a.ts');
    expect(tabs()).toEqual(['a.ts']);
  });

  it('saves a text in its encoding, and leaves the ends of its lines to the file', async () => {
    const { openFile, write, tabs, workspace, text } = await open();
    await openFile('windows.txt');
    await vi.waitFor(() => expect(text()).toBe('one\ntwo\n'));
    // Showing CRLF as plain breaks must not count as a change.
    expect(tabs()).toEqual(['windows.txt']);
    await write('1');
    expect(tabs()).toEqual(['windows.txt*']);
    await workspace.editor().saveActiveFile();
    // The text goes out with plain breaks although the file has CRLF, so whoever handles the write
    // has to see to the line ends.
    expect(bridge.payloadsOf('task:writeFile')).toEqual([
      { id: 'TK1', path: 'windows.txt', content: '1\ntwo\n', encoding: 'utf-8' },
    ]);
  });

  it('reads again what has changed on disk, but never over unsaved changes', async () => {
    const { openFile, write, text, settle, tabs, workspace } = await open();
    await openFile('b.ts');
    await openFile('a.ts');
    disk['a.ts'] = 'from an agent';
    // The tab of b.ts has no unsaved changes, so it closes once the file is gone.
    delete disk['b.ts'];
    await workspace.editor().reloadOpenFiles();
    await vi.waitFor(() => expect(text()).toBe('from an agent'));
    expect(tabs()).toEqual(['a.ts']);

    disk['a.ts'] = 'late';
    // This function is only a placeholder: that one is set makes the next read wait, and the read
    // then replaces it.
    letRead = () => undefined;
    const reload = workspace.editor().reloadOpenFiles();
    await settle();
    await write('mine');
    // The held read now answers "late", but the text was edited while it was under way, so the
    // answer must be dropped.
    letRead();
    letRead = undefined;
    await reload;
    await settle();
    expect(text()).toBe('mine');
    expect(tabs()).toEqual(['a.ts*']);
  });

  it('asks before it replaces what others have written meanwhile', async () => {
    const { openFile, write, question, click, tabs, workspace, settle } = await open();
    await openFile('a.ts');
    await write('mine');
    disk['a.ts'] = 'theirs';
    // Not awaited, because the save stays open until the dialog is answered.
    void workspace.editor().saveActiveFile();
    await vi.waitFor(() => expect(question()).toContain('a.ts has changed on disk'));
    await click('Cancel');
    expect(disk['a.ts']).toBe('theirs');
    expect(tabs()).toEqual(['a.ts*']);

    void workspace.editor().saveActiveFile();
    await settle();
    await click('Replace');
    expect(disk['a.ts']).toBe('mine');
    expect(tabs()).toEqual(['a.ts']);
  });

  it('has its tabs again later, with what was not saved in them', async () => {
    const first = await open();
    for (const path of ['a.ts', 'b.ts', 'c.ts']) await first.openFile(path);
    await first.write('mine');
    await first.openFile('b.ts');
    // Destroys the first component as closing the window would, but leaves localStorage alone.
    TestBed.resetTestingModule();

    const again = await open();
    expect(again.tabs()).toEqual(['a.ts', 'b.ts', 'c.ts*']);
    expect(again.workspace.path()).toBe('b.ts');
    await again.openFile('c.ts');
    await vi.waitFor(() => expect(again.text()).toBe('mine'));

    await again.click('Close all tabs');
    expect(again.question()).toContain('You have unsaved changes.');
    await again.click('Cancel');
    // Cancelling keeps all three tabs, also the two without changes.
    expect(again.tabs()).toHaveLength(3);
    again.workspace.editor().closeActiveFile();
    await again.settle();
    await again.click('Close without saving');
    expect(again.tabs()).toEqual(['a.ts', 'b.ts']);
    expect(again.workspace.path()).toBe('b.ts');
  });

  it('leaves what another window on the folder has not saved', async () => {
    const here = await open();
    await here.openFile('a.ts');
    await here.write('mine');
    // The storage is one for all windows.
    const key = 'orvane:workspace:drafts:TK1';
    const [draft] = JSON.parse(localStorage.getItem(key) ?? '');
    // Copied from a real draft, so that the other fields have the form the editor expects.
    const theirs = { ...draft, path: 'b.ts', content: 'theirs' };
    localStorage.setItem(key, JSON.stringify([draft, theirs]));
    const kept = () =>
      JSON.parse(localStorage.getItem(key) ?? '').map(({ content }: typeof draft) => content);
    await here.openFile('b.ts');
    // The drafts have been stored anew: the one from the other window is kept, and our own now
    // comes after it.
    expect(kept()).toEqual(['theirs', 'mine']);
    here.workspace.editor().closeActiveFile();
    await here.openFile('a.ts');
    await here.workspace.editor().saveActiveFile();
    await here.openFile('c.ts');
    // With a.ts saved, our own draft is gone, while the other one has to outlast it.
    expect(kept()).toEqual(['theirs']);
  });

  it('comes back to the file that was shown last, however many there were', async () => {
    const paths = Array.from({ length: 12 }, (_, index) => `${index}.txt`);
    for (const path of paths) disk[path] = path;
    const first = await open();
    for (const path of paths) await first.openFile(path);
    TestBed.resetTestingModule();

    // Only the active file is checked, not how many of the twelve tabs come back.
    expect((await open()).workspace.path()).toBe('11.txt');
  });

  it('settles merge conflicts one by one', async () => {
    disk['a.ts'] = '<<<<<<< HEAD\r\nmine\r\n=======\r\ntheirs\r\n>>>>>>> other\r\nend';
    const { openFile, page, click, text } = await open();
    await openFile('a.ts');
    // The `s` flag lets the dot match line breaks too, which may lie between the two parts of the
    // bar's text.
    expect(page.querySelector('qx-conflict-bar')?.textContent).toMatch(/1 merge conflict.*1 of 1/s);
    await click('Accept Both');
    // The three marker lines go, and both sides stay in the order they had in the file.
    await vi.waitFor(() => expect(text()).toBe('mine\ntheirs\nend'));
    expect(page.querySelector('qx-conflict-bar')).toBeNull();
  });
});
