/*
 * Checks how `IdeWorkspaceService` keeps the shown diff, the file tree and the repositories in
 * step with what happens in a workspace, against a fake bridge and without a component. `start()`
 * follows task T1 and waits for the first list of repositories, because a diff request is
 * addressed by matching the path with that list. The table at the end checks this matching by
 * itself.
 */
import { TestBed } from '@angular/core/testing';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { GitFileStatus } from '#shared/records/git';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { IdeWorkspaceService } from './ide-workspace';
import { repositoryOf } from './repository-of';

/**
 * The same word on both sides, so that a test can tell by it which answer is on view.
 */
const diffOf = (text: string) => ({ diffLines: [], originalContent: text, modifiedContent: text });

describe('IdeWorkspaceService', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer(IPC.git.repositories, () => [{ path: 'api', name: 'api' }]);
    bridge.answer(IPC.task.tree, () => ({ nodes: [], truncated: false }));
  });
  afterEach(() => {
    // Done here, so that fake timers don't outlast a test that fails halfway.
    vi.useRealTimers();
    bridge.remove();
  });

  async function start() {
    TestBed.configureTestingModule({ providers: [IdeWorkspaceService] });
    const ide = TestBed.inject(IdeWorkspaceService);
    ide.init('T1');
    // `init` doesn't wait for the repositories. A diff asked for earlier would be sent without its
    // `repoPath`.
    await vi.waitFor(() => expect(ide.repos()).toHaveLength(1));
    return ide;
  }

  it('compares a file with the repository that has come to it meanwhile', async () => {
    bridge.answer(IPC.git.diff, () => ({
      diffLines: [],
      originalContent: 'a',
      modifiedContent: 'b',
    }));
    const ide = await start();
    bridge.answer(IPC.git.repositories, () => [{ path: 'api' }, { path: 'web' }]);
    const page: GitFileStatus = {
      path: 'web/page.html',
      status: 'modified',
      indexCode: 'M',
      workingDirCode: ' ',
    };
    // The file is staged and has changed since, so the request below has no `sinceCommit`. The
    // call also loads the repositories again, which brings in `web`.
    ide.onGitStatusChange({ changes: [page], staged: [page] });
    await vi.waitFor(() => expect(ide.repos()).toHaveLength(2));
    await ide.openDiff(page.path);
    const asked = { id: 'T1', path: 'page.html', repoPath: 'web' };
    expect(bridge.payloadsOf(IPC.git.diff)).toEqual([asked]);
    // Nothing is left to stage, so that only the last commit differs.
    ide.onGitStatusChange({ changes: [], staged: [page] });
    await ide.openDiff(page.path);
    // The last one, because the status change has already read the open diff again by itself.
    expect(bridge.payloadsOf(IPC.git.diff).at(-1)).toEqual({ ...asked, sinceCommit: true });
  });

  it('reads the tree once after a burst of changes, and only then asks for more', async () => {
    const ide = await start();
    vi.useFakeTimers();
    // Each event for T1 starts the wait of 250 ms anew, and the next comes after 100 ms. The last
    // one, at 900 ms, puts the read at 1150 ms; the loop ends at 1000 ms.
    for (let count = 0; count < 10; count++) {
      bridge.tell(IPC_EVENTS.workspaceChanged, { taskId: 'T1' });
      bridge.tell(IPC_EVENTS.workspaceChanged, { taskId: 'other' });
      await vi.advanceTimersByTimeAsync(100);
    }
    expect(bridge.payloadsOf(IPC.task.tree)).toHaveLength(0);
    await vi.advanceTimersByTimeAsync(250);
    expect(bridge.payloadsOf(IPC.task.tree)).toEqual([{ id: 'T1' }]);
    expect(ide.gitRefreshRequest()).toBe(1);

    bridge.answer(IPC.task.tree, () => Promise.reject(new Error('Gone')));
    await ide.reloadTree();
    // A failed read doesn't count, so neither git nor the editor is asked to read again, but the
    // loading state still ends.
    expect([ide.gitRefreshRequest(), ide.reloadEditorRequest(), ide.treeLoading()]).toEqual([
      1,
      1,
      false,
    ]);
  });

  it('shows the changes that were asked for last, and no old ones beside a failure', async () => {
    const ide = await start();
    const slow = Promise.withResolvers<unknown>();
    bridge.answer(IPC.git.diff, () => slow.promise);
    // Not awaited: its answer is held back until the second diff is there.
    const first = ide.openDiff('api/a.txt');
    expect(bridge.payloadsOf(IPC.git.diff)).toEqual([{ id: 'T1', path: 'a.txt', repoPath: 'api' }]);
    bridge.answer(IPC.git.diff, () => diffOf('second'));
    await ide.openDiff('b.txt');
    // The older answer comes last and must not replace `second`.
    slow.resolve(diffOf('first'));
    await first;
    expect([ide.activeDiffPath(), ide.activeDiffOriginal()]).toEqual(['b.txt', 'second']);

    // The agent goes on in the file.
    bridge.answer(IPC.git.diff, () => diffOf('third'));
    // Even an empty status makes the service read the open diff again. Nothing returns that
    // promise, hence the wait below.
    ide.onGitStatusChange({});
    await vi.waitFor(() => expect(ide.activeDiffOriginal()).toBe('third'));

    bridge.answer(IPC.git.diff, () => Promise.reject(new Error('c.txt is too large to compare.')));
    await ide.openDiff('c.txt');
    // The old text is cleared, so that the error doesn't stand beside the changes of another file.
    expect([ide.activeDiffOriginal(), ide.diffError(), ide.diffLoading()]).toEqual([
      '',
      'c.txt is too large to compare.',
      false,
    ]);
  });
});

// The deepest repository wins, and whole folder names count: `ab/x.txt` isn't in `a` and falls to
// the root, ''. The folder of a repository belongs to that repository itself, with an empty
// relative path.
it.each([
  ['a/b/c.txt', 'a/b', 'c.txt'],
  ['a/x.txt', 'a', 'x.txt'],
  ['ab/x.txt', '', 'ab/x.txt'],
  ['a', 'a', ''],
])('%s belongs to the repository %j', (path, repoPath, relativePath) => {
  const repositories = [{ path: '' }, { path: 'a' }, { path: 'a/b' }];
  expect(repositoryOf(path, repositories)).toEqual({ repoPath, relativePath });
});
