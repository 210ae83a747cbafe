/*
 * Tests the whole workspace against a fake bridge, whose answers stand for the main process, and
 * then two smaller parts: the panel sizes and the list of recent files. `open` renders the
 * component into the page and waits until its calls have settled. The tests then press keys, send
 * events or trigger child outputs, and check the payloads that reached the bridge as well as the
 * view. Each test starts with empty local storage and the same default answers, which it may
 * replace before opening.
 */
import { TestBed } from '@angular/core/testing';

import { IPC, IPC_EVENTS } from '#shared/channels';

import { layOutLists } from '../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../../shell/window-providers';
import { VibeSessionService } from './chat/vibe-session';
import type { IdeEditorAreaComponent } from './editor/editor-area';
import { IdeWorkspaceService } from './ide/ide-workspace';
import { withRecentFile } from './recent-files';
import { TaskWorkspaceComponent } from './task-workspace';
import { WorkspaceSizes } from './workspace-sizes';

describe('qx-task-workspace', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let restoreLayout: () => void;

  beforeEach(() => {
    localStorage.clear();
    bridge = installFakeBridge();
    restoreLayout = layOutLists();
    // The task is finished by default; tests about a running one answer this channel again before
    // `open`.
    bridge.answer(IPC.task.get, () => ({ id: 'T1', status: 'COMPLETED' }));
    bridge.answer(IPC.task.tree, () => ({
      nodes: [{ name: 'a.txt', path: 'a.txt', type: 'file' }],
      truncated: false,
    }));
    bridge.answer(IPC.git.repositories, () => []);
    bridge.answer(IPC.git.status, () => ({ hasGit: false, changes: [], staged: [] }));
    bridge.answer(IPC.git.branches, () => ({ current: '', branches: [] }));
    bridge.answer(IPC.git.history, () => ({ commits: [], hasMore: false }));
    // The page of the tests has no way to scroll.
    Element.prototype.scrollTo = () => undefined;
    // Lists that the workspace asks for on its way up; empty ones are enough here.
    for (const channel of [
      IPC.task.vibeHistory,
      IPC.task.vibeMemory,
      IPC.agent.pendingRequests,
      IPC.provider.list,
      IPC.skills.list,
    ]) {
      bridge.answer(channel, () => []);
    }
  });
  afterEach(() => {
    bridge.remove();
    restoreLayout();
  });

  async function open() {
    TestBed.configureTestingModule({ providers: windowProviders });
    const fixture = TestBed.createComponent(TaskWorkspaceComponent);
    fixture.componentRef.setInput('taskId', 'T1');
    const workspace: HTMLElement = fixture.nativeElement;
    // In the document, so that focus can move into the workspace and `document.activeElement` can
    // be checked.
    document.body.append(workspace);
    // One answer can lead to further calls and another rendering, so it takes several turns, each
    // letting timers run before it waits for Angular.
    const settle = async () => {
      for (let turn = 0; turn < 4; turn++) {
        await new Promise((resolve) => setTimeout(resolve));
        await fixture.whenStable();
      }
    };
    await settle();
    return {
      fixture,
      workspace,
      settle,
      // Answers whether the key was claimed, which shows in `defaultPrevented`. The event has to
      // be cancelable, or that would stay false whatever the workspace does.
      async press(key: string, keys: KeyboardEventInit = {}, target: EventTarget = document.body) {
        const event = new KeyboardEvent('keydown', {
          key,
          bubbles: true,
          cancelable: true,
          ...keys,
        });
        target.dispatchEvent(event);
        await settle();
        return event.defaultPrevented;
      },
    };
  }

  const ctrl = { ctrlKey: true };

  it('runs its shortcuts, and leaves alone what is not its own', async () => {
    const { press, workspace } = await open();
    const palette = () => workspace.querySelector<HTMLInputElement>('qx-ide-command-palette input');
    await press('p', ctrl);
    expect(palette()?.value).toBe('');
    // With Shift held the browser reports the capital letter, so the test sends `P` and not `p`.
    await press('P', { ...ctrl, shiftKey: true });
    expect(palette()).not.toBeNull();
    await press('Escape');
    expect(palette()).toBeNull();

    expect(await press('i', ctrl)).toBe(false);
    expect(await press('l', ctrl)).toBe(true);
    // Whoever goes on by another shortcut is done with the palette.
    await press('p', ctrl);
    // Opening the search must close the palette first and then put the focus in the search field.
    await press('F', { ...ctrl, shiftKey: true });
    expect(document.activeElement?.getAttribute('aria-label')).toBe('Search');
    expect(palette()).toBeNull();
  });

  it('opens the folder with Ctrl+K O, but lets another second key do its own work', async () => {
    const { press, workspace } = await open();
    await press('k', ctrl);
    expect(await press('o')).toBe(true);
    expect(bridge.payloadsOf(IPC.task.openWorkspace)).toEqual([{ id: 'T1' }]);
    // Here the second key is a shortcut itself: it opens the palette and ends the waiting for O.
    // The plain `o` after it is therefore not claimed, and the folder has still been opened just
    // once.
    await press('k', ctrl);
    await press('p', ctrl);
    expect(workspace.querySelector('qx-ide-command-palette')).not.toBeNull();
    expect(await press('o')).toBe(false);
    expect(bridge.payloadsOf(IPC.task.openWorkspace)).toHaveLength(1);
  });

  it('reads the tree again when a run of its task goes on or has just ended', async () => {
    const { fixture } = await open();
    const { injector } = fixture.debugElement;
    const count = () => bridge.payloadsOf(IPC.task.tree).length;
    // `Object` returns `any`, which lets a partial task through the type of the event.
    const tell = (status: string) =>
      bridge.tell(IPC_EVENTS.taskUpdated, Object({ id: 'T1', status }));
    // Only after `open`, because `settle` waits on real timers and would hang on fake ones.
    vi.useFakeTimers();
    try {
      const before = count();
      // The task was loaded as completed, so this is no change of state and must not read the
      // tree.
      tell('COMPLETED');
      await vi.advanceTimersByTimeAsync(700);
      expect(count()).toBe(before);
      // Start and end follow each other without a pause, and yet the tree is read only once more,
      // after the delay.
      tell('EXECUTING');
      tell('COMPLETED');
      await vi.advanceTimersByTimeAsync(700);
      expect(count()).toBe(before + 1);
    } finally {
      // In `finally`, so that a failed check does not leave fake timers to the tests that follow.
      vi.useRealTimers();
    }
    expect(injector.get(VibeSessionService).messages()).toEqual([]);
  });

  it('saves what is being written before the agent gets to work on it', async () => {
    const done: string[] = [];
    bridge.answer(IPC.task.vibeSave, () => ({ id: 'VM1' }));
    bridge.answer(IPC.task.vibeAgentic, () => done.push('agent'));
    const { fixture } = await open();
    const part = (wanted: string) => fixture.debugElement.query(({ name }) => name === wanted);
    const editor: IdeEditorAreaComponent = part('qx-ide-editor-pane').componentInstance;
    // Saving takes 20 ms here, so an agent that did not wait for it would come first in `done`.
    // `push` returns the new length, 1 or more, which makes the answer true.
    vi.spyOn(editor, 'saveOpenFiles').mockImplementation(async () => {
      await new Promise((resolve) => setTimeout(resolve, 20));
      return done.push('saved') > 0;
    });
    const prompt = { text: 'go', attachments: [], providerId: null, model: null };
    // Makes this the active file, whose path is then expected as the `view` sent to the agent.
    fixture.debugElement.injector.get(IdeWorkspaceService).onEditorActivePathChange('src/a.ts');
    part('qx-vibe-chat').triggerEventHandler('promptSent', prompt);
    await vi.waitFor(() => expect(done).toEqual(['saved', 'agent']));
    expect(bridge.payloadsOf(IPC.task.vibeAgentic)).toMatchObject([{ view: { path: 'src/a.ts' } }]);
  });

  it('begins nothing that waits when the user stops the workflow run', async () => {
    bridge.answer(IPC.task.get, () => ({ id: 'T1', status: 'EXECUTING' }));
    bridge.answer(IPC.task.cancel, () => null);
    bridge.answer(IPC.task.list, () => []);
    bridge.answer(IPC.workflow.pendingApprovals, () => []);
    const { fixture, settle } = await open();
    const chat = fixture.debugElement.injector.get(VibeSessionService);
    // The task is executing, so the prompt is queued instead of sent.
    await chat.submit({ text: 'next', attachments: [], providerId: null, model: null });
    fixture.debugElement
      .query(({ name }) => name === 'qx-vibe-chat')
      .triggerEventHandler('cancelVibe', undefined);
    // The fake bridge only answers calls, so the test itself reports the new status of the task.
    bridge.tell(IPC_EVENTS.taskUpdated, Object({ id: 'T1', status: 'CANCELLED' }));
    await settle();
    expect(bridge.payloadsOf(IPC.task.cancel)).toEqual([{ id: 'T1' }]);
    // The prompt is still in the queue, which is paused because of the cancelling and so does not
    // send it.
    expect([chat.queue().length, chat.queuePaused()]).toEqual([1, 'cancelled']);
  });

  it('goes back to a snapshot, and from there to what was undone, also after a while', async () => {
    const { fixture, settle } = await open();
    const chat = fixture.debugElement.injector.get(VibeSessionService);
    const detail = 'Git commit abc1 — revert to this point to undo all agent changes.';
    const events = [
      { id: '1', at: '', kind: 'tool', title: 'Workspace snapshot created.', detail },
    ];
    chat.onRefine({ taskId: 'T1', status: 'done', message: '', logs: [], events });
    // The stored form of the same event. It names only the first commit, so the mark of what was
    // undone cannot come from this text.
    const content = `[tool] Workspace snapshot created. -- ${detail}`;
    const record = { id: 'VM1', taskId: 'T1', role: 'assistant', content, createdAt: '' };
    bridge.answer(IPC.task.vibeHistory, () => [record]);
    // Every restore answers with `def2` as the state before it, including the second.
    bridge.answer(IPC.git.restore, () => ({ success: true, before: 'def2' }));
    const column = fixture.debugElement.query(({ name }) => name === 'qx-vibe-chat');
    for (const commit of ['abc1', 'def2']) {
      column.triggerEventHandler('rollbackRequested', commit);
      await settle();
      // Going back to `abc1` leaves `def2` as the way forward; restoring `def2` uses that up, and
      // the mark is gone.
      const undone = commit === 'abc1' ? 'def2' : undefined;
      expect(chat.messages().at(-1)?.undone).toBe(undone);
      // Loading the history replaces the messages with stored ones, and the mark has to outlast
      // that.
      await chat.loadHistory();
      expect(chat.messages().at(-1)?.undone).toBe(undone);
    }
    expect(bridge.payloadsOf(IPC.git.restore)).toEqual([
      { id: 'T1', commit: 'abc1' },
      { id: 'T1', commit: 'def2' },
    ]);
  });
});

describe('WorkspaceSizes', () => {
  // Storage has to be filled before this call where a test wants a stored width to be read.
  const read = () => {
    TestBed.configureTestingModule({ providers: [WorkspaceSizes] });
    return TestBed.inject(WorkspaceSizes);
  };
  // Sent to the window and not to an element, since a drag goes on wherever the pointer is.
  const move = (type: string, clientX: number, clientY = 0) =>
    window.dispatchEvent(new MouseEvent(type, { clientX, clientY }));
  afterEach(() => localStorage.clear());

  // Text that is no number, zero and a negative number all fall back to 320, while 900 is taken as
  // stored.
  it.each([
    ['abc', 320],
    ['0', 320],
    ['-5', 320],
    ['900', 900],
  ])('reads %j as %d', (stored, width) => {
    localStorage.setItem('taskWorkspace.sidebarWidth', stored);
    expect(read().sidebar()).toBe(width);
  });

  it('follows the pointer within its limits, and keeps the size at the end', () => {
    const sizes = read();
    const start = new MouseEvent('pointerdown', { clientX: 100 }) as PointerEvent;
    sizes.drag('sidebar', start);
    // The pointer moves 1000 to the right, but the width stops at 560. Nothing is stored while the
    // drag goes on.
    move('pointermove', 1100);
    expect([sizes.sidebar(), localStorage.length]).toEqual([560, 0]);
    move('pointerup', 1100);
    expect(localStorage.getItem('taskWorkspace.sidebarWidth')).toBe('560');
    // After the pointer is released this must not move the sidebar any more, which the last check
    // confirms with 560.
    move('pointermove', 100);
    sizes.drag('vibe', start);
    move('pointermove', 1100);
    expect([sizes.sidebar(), sizes.vibe()]).toEqual([560, 320]);
  });
});

it('keeps the files that were opened last, each once', () => {
  const opened = ['a', 'b', 'c', 'd', 'e', 'f', 'c'];
  // After `f` the list is f, e, d, c, b, as `a` fell off the end. Opening `c` again moves it to
  // the front and drops nothing.
  expect(opened.reduce<readonly string[]>(withRecentFile, [])).toEqual(['c', 'f', 'e', 'd', 'b']);
});
