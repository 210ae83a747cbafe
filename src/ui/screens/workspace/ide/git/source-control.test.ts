/*
 * Drives the panel of `IdeSourceControlComponent` through its DOM, with a fake bridge that answers
 * the IPC calls in place of git. `open()` mounts the component for task T1, records what it emits,
 * and returns helpers that click by visible text and wait until things settle. The answers for
 * status and branches read `status` and `hasOrigin` at the time of the call, so a test can change
 * them between clicks and so act as a repository that changes on disk. The tests then compare the
 * payloads sent to git, the emitted reports and the text on the page.
 */
import { TestBed } from '@angular/core/testing';

import { IPC } from '#shared/channels';
import type { GitFileStatus, GitStatus } from '#shared/records/git';

import { layOutLists } from '../../../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../../../services/window-bridge.fixture';
import { windowProviders } from '../../../../shell/window-providers';
import { IdeSourceControlComponent } from './source-control';

/**
 * The path is relative to the repository, as git gives it. The panel puts the repository's folder
 * in front before it tells others.
 */
const file = (path: string): GitFileStatus => ({
  path,
  status: 'modified',
  workingDirCode: 'M',
  indexCode: 'M',
});

describe('qx-ide-git-panel', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let restoreLayout: () => void;
  let status: GitStatus;
  let hasOrigin: boolean;

  beforeEach(() => {
    bridge = installFakeBridge();
    restoreLayout = layOutLists();
    hasOrigin = true;
    status = { hasGit: true, changes: [file('src/a.c')], staged: [file('src/b.c')] };
    // Two of them, because the panel lists repositories only when there is more than one. The
    // tests count on `api` being the selected one at first.
    bridge.answer(IPC.git.repositories, () => [
      { path: 'api', name: 'api' },
      { path: 'web', name: 'web' },
    ]);
    // Reads the variable at the time of the call, so a status that a test assigns later is what
    // the next refresh gets.
    bridge.answer(IPC.git.status, () => status);
    bridge.answer(IPC.git.branches, () => ({
      current: 'main',
      branches: ['main'],
      hasOrigin,
    }));
    bridge.answer(IPC.git.history, () => ({ commits: [], hasMore: false }));
  });
  afterEach(() => {
    bridge.remove();
    restoreLayout();
    // Menus and dialogs hang in this container, outside the panel. One left behind would be found
    // by the next test, since `click` searches the whole document.
    document.querySelector('.cdk-overlay-container')?.remove();
  });

  async function open() {
    TestBed.configureTestingModule({ providers: windowProviders });
    const fixture = TestBed.createComponent(IdeSourceControlComponent);
    const panel: HTMLElement = fixture.nativeElement;
    document.body.append(panel);
    const reports: Partial<GitStatus>[] = [];
    const diffs: string[] = [];
    // Subscribed before the task is set: the report of the first refresh would be lost otherwise.
    fixture.componentInstance.gitStatusChange.subscribe((report) => reports.push(report));
    fixture.componentInstance.openDiff.subscribe((path) => diffs.push(path));
    fixture.componentRef.setInput('taskId', 'T1');
    // A refresh awaits several answers in a row, and a queued one may follow it, so a single turn
    // could end between two steps.
    const settle = async () => {
      for (let turn = 0; turn < 5; turn++) {
        await new Promise((resolve) => setTimeout(resolve));
        await fixture.whenStable();
      }
    };
    await settle();
    const click = async (text: string) => {
      const buttons = [...document.querySelectorAll<HTMLElement>('button, [role=button]')];
      const wanted = buttons.filter(
        (each) => each.ariaLabel === text || each.textContent.trim().startsWith(text),
      );
      expect(wanted, text).not.toHaveLength(0);
      // Of several matches the last in the document is taken: a button in a dialog comes after the
      // one in the panel that has the same text.
      wanted.at(-1)?.click();
      await settle();
    };
    return { panel, reports, diffs, click, settle, fixture };
  }

  it('tells others the places of files in the workspace, and git those in the repository', async () => {
    const { reports, diffs, click, panel, fixture } = await open();
    // `src/a.c` in the repository `api` is `api/src/a.c` in the workspace.
    expect(reports.at(-1)).toMatchObject({
      changes: [{ path: 'api/src/a.c' }],
      staged: [{ path: 'api/src/b.c' }],
    });
    await click('a.c');
    expect(diffs).toEqual(['api/src/a.c']);
    // The parent hands the emitted path back in this form, and the row has to recognise itself by
    // it.
    fixture.componentRef.setInput('activeDiffPath', 'api/src/a.c');
    await fixture.whenStable();
    expect(panel.querySelector('.shown')?.textContent).toContain('a.c');
    await click('Stage Changes');
    // Git gets the path without the folder, and the repository beside it.
    expect(bridge.payloadsOf(IPC.git.stage)).toEqual([
      { id: 'T1', path: 'src/a.c', repoPath: 'api' },
    ]);
  });

  it('shows no file of another repository than the selected one', async () => {
    const { panel, click, reports, settle } = await open();
    let answer: (status: GitStatus) => void = () => undefined;
    // Leaves the status request open until the test calls `answer`. Each further request puts its
    // own resolver there.
    bridge.answer(IPC.git.status, () => new Promise((resolve) => (answer = resolve)));
    await click('Refresh');
    // Kept, because the request for `web` will replace `answer`.
    const late = answer;
    await click('web');
    expect(panel.textContent).not.toContain('a.c');
    // The status of `api` comes when `web` is already selected, and has to be dropped. Refreshes
    // run one at a time, so the one for `web` asks for its status only after this.
    late(status);
    await settle();
    expect(panel.textContent).not.toContain('a.c');
    answer({ hasGit: true, changes: [file('page.html')], staged: [] });
    await settle();
    expect(panel.textContent).toContain('page.html');
    expect(reports.at(-1)).toMatchObject({ changes: [{ path: 'web/page.html' }] });
  });

  it('commits what is staged, and then offers to sync', async () => {
    bridge.answer(IPC.git.commit, () => ({ success: true, commit: 'abc' }));
    // A sync that fails is answered with a value; the promise isn't rejected.
    bridge.answer(IPC.git.sync, () => ({ success: false, error: 'CONFLICT (content)' }));
    const { panel, click, settle } = await open();
    const message = panel.querySelector('textarea');
    if (!message) throw new Error('There is no field for the message.');
    // One file is staged but the message is empty, so no commit may be sent.
    await click('Commit (1)');
    expect(bridge.payloadsOf(IPC.git.commit)).toEqual([]);
    message.value = ' Say why ';
    // Setting the value from a script fires no event, and the component would not learn of the
    // text.
    message.dispatchEvent(new Event('input'));
    await settle();
    message.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ctrlKey: true }));
    await settle();
    expect(bridge.payloadsOf(IPC.git.commit)).toEqual([
      { id: 'T1', message: 'Say why', repoPath: 'api' },
    ]);
    await vi.waitFor(() => expect(panel.textContent).toContain('Committed.'));
    expect(message.value).toBe('');
    // The offer to sync belongs to the repository of the commit: it is gone under `web` and back
    // under `api`.
    await click('web');
    expect(panel.textContent).not.toContain('Sync Changes');
    await click('api');
    await click('↑↓');
    expect(bridge.payloadsOf(IPC.git.sync)).toEqual([{ id: 'T1', repoPath: 'api' }]);
    // The failure is told in a dialog, and the offer goes away even so.
    expect(document.querySelector('qx-ide-dialog')?.textContent).toContain('CONFLICT (content)');
    expect(panel.textContent).not.toContain('Sync Changes');
  });

  it('says why it commits nothing, and offers no sync without a remote repository', async () => {
    hasOrigin = false;
    const { staged } = status;
    status = { ...status, staged: [] };
    bridge.answer(IPC.git.commit, () => ({ success: true, commit: 'abc' }));
    const { panel, click, settle } = await open();
    const message = panel.querySelector('textarea');
    if (!message) throw new Error('There is no field for the message.');
    message.value = 'Say why';
    message.dispatchEvent(new Event('input'));
    await click('Commit (0)');
    expect(panel.textContent).toContain('Nothing is staged.');
    expect(bridge.payloadsOf(IPC.git.commit)).toEqual([]);
    // Staged elsewhere.
    status = { ...status, staged };
    // The panel still counts 0 files. The commit goes through all the same, so the state of the
    // repository at the click decides, not the one on view.
    await click('Commit (0)');
    await settle();
    expect(panel.querySelector('[role=status]')?.textContent?.trim()).toBe('Committed.');
    expect(panel.textContent).not.toContain('Sync Changes');
  });

  it('finishes a merge without staged files or a message, once its conflicts are solved', async () => {
    const conflict: GitFileStatus = { ...file('src/a.c'), status: 'conflicted' };
    // Nothing is staged and no message is typed: without a merge under way, either would stop the
    // commit.
    status = { hasGit: true, changes: [conflict], staged: [], underWay: 'merge' };
    bridge.answer(IPC.git.commit, () => ({ success: true, commit: 'abc' }));
    const { panel, click } = await open();
    expect(panel.textContent).toContain('A merge is under way.');
    expect(panel.querySelector('.letter')?.textContent).toBe('!');
    await click('Commit (0)');
    expect(panel.textContent).toContain('Solve the files marked "!" first');
    expect(bridge.payloadsOf(IPC.git.commit)).toEqual([]);
    // With the conflicted file gone from the changes, the same click now commits, and the message
    // is sent empty.
    status = { ...status, changes: [] };
    await click('Commit (0)');
    expect(bridge.payloadsOf(IPC.git.commit)).toEqual([{ id: 'T1', message: '', repoPath: 'api' }]);
  });

  it('asks before it clones into a repository, and takes no blanks for an address', async () => {
    const { click, settle } = await open();
    await click('Git actions');
    await click('Clone Repository…');
    expect(document.querySelector('qx-confirm-dialog')?.textContent).toContain('"origin"');
    await click('Continue');
    const field = document.querySelector<HTMLTextAreaElement>('qx-ide-dialog textarea');
    if (!field) throw new Error('There is no field for the address.');
    // Two blanks have to count as no address, so no clone may be requested.
    field.value = '  ';
    field.dispatchEvent(new Event('input'));
    await click('Clone');
    await settle();
    expect(bridge.payloadsOf(IPC.git.clone)).toEqual([]);
  });
});
