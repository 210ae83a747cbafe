/*
 * Puts the parts of a task's workspace together and passes requests between them. On start it
 * connects the services to the task, then loads the tree, the task and the chat side by side, and
 * opens a wanted file once the tree has been read. Services ask for refreshes through counters,
 * which effects here turn into calls on the child components. Paths to open from the palette and
 * search go through `openFile`, so the diff, the editor and the recent files stay in step. Actions
 * that need a freshly rendered child force a rendering first.
 */
import {
  ApplicationRef,
  Component,
  type OnInit,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';

import type { UserView } from '#shared/records/chat-coding';

import { TaskRunComponent } from '../../kit/activity/run/task-run';
import type { FilePlace } from '../../kit/code-editor/file-place';
import { ConfirmService } from '../../kit/confirm/confirm';
import { countAsOverlay } from '../../services/overlay-presence';
import { TaskStore } from '../../services/task-store';
import { ToastService } from '../../services/toast';
import type { AgentChange } from './chat/messages/file-change';
import { baseName } from './base-name';
import { VibeSessionService } from './chat/vibe-session';
import { IdeEditorAreaComponent } from './editor/editor-area';
import { IdeActivityBarComponent, type WorkspaceTab } from './ide/activity-bar';
import type { EntryMove } from './ide/explorer/entry-actions';
import { IdeFilePanelComponent } from './ide/explorer/file-panel';
import { IdeSourceControlComponent } from './ide/git/source-control';
import { IdeWorkspaceService } from './ide/ide-workspace';
import { IdeCommandPaletteComponent } from './ide/palette/command-palette';
import { FileIndex } from './ide/palette/file-index';
import type { PaletteAction } from './ide/palette/palette-entries';
import { IdeSearchPanelComponent } from './ide/search/search-panel';
import { withRecentFile } from './recent-files';
import { TerminalDock } from './terminal/terminal-dock';
import { IdeTerminalPanelComponent } from './terminal/terminal-panel';
import { VibeColumnComponent } from './vibe-column';
import { injectWantedFile } from './wanted-file';
import { useWorkspaceKeys } from './workspace-keys';
import { WorkspaceSizes } from './workspace-sizes';
import { WorkspaceTask } from './workspace-task';

/** After the agent has changed files, in milliseconds. */
const AFTER_EDITS = 300;

/** The files of a task with all that works on them: editor, terminal, search, git and the agent. */
@Component({
  selector: 'qx-task-workspace',
  imports: [
    IdeActivityBarComponent,
    IdeCommandPaletteComponent,
    IdeEditorAreaComponent,
    IdeFilePanelComponent,
    IdeSearchPanelComponent,
    IdeSourceControlComponent,
    IdeTerminalPanelComponent,
    TaskRunComponent,
    VibeColumnComponent,
  ],
  providers: [
    FileIndex,
    IdeWorkspaceService,
    TerminalDock,
    VibeSessionService,
    WorkspaceSizes,
    WorkspaceTask,
  ],
  templateUrl: './task-workspace.html',
  styleUrl: './task-workspace.css',
  host: {
    '[style.--side]': 'sizes.sidebar()',
    '[style.--vibe]': 'sizes.vibe()',
    '[class.arranged]': 'sizes.isArranged()',
  },
})
export class TaskWorkspaceComponent implements OnInit {
  readonly taskId = input.required<string>();

  protected readonly ide = inject(IdeWorkspaceService);
  protected readonly sizes = inject(WorkspaceSizes);
  protected readonly task = inject(WorkspaceTask);
  protected readonly terminals = inject(TerminalDock);
  private readonly fileIndex = inject(FileIndex);
  private readonly chat = inject(VibeSessionService);
  private readonly tasks = inject(TaskStore);
  private readonly application = inject(ApplicationRef);
  private readonly toasts = inject(ToastService);
  private readonly confirmations = inject(ConfirmService);
  private readonly listenToKeys = useWorkspaceKeys();
  private readonly wantedFile = injectWantedFile();

  private readonly editor = viewChild.required(IdeEditorAreaComponent);
  private readonly vibe = viewChild.required(VibeColumnComponent);
  private readonly sourceControl = viewChild.required(IdeSourceControlComponent);
  private readonly searchPanel = viewChild.required(IdeSearchPanelComponent);
  /**
   * Not required like the others: it is looked up again after `openPalette` has rendered it.
   */
  private readonly palette = viewChild(IdeCommandPaletteComponent);

  protected readonly activeTab = signal<WorkspaceTab>('files');
  protected readonly showPalette = signal(false);
  protected readonly paletteQuery = signal('');
  protected readonly recentFiles = signal<readonly string[]>([]);

  constructor() {
    countAsOverlay();
    // The services count their requests up from zero, so the first run of the effect does nothing.
    // `untracked` keeps signals read by the answer from becoming triggers of their own; only a new
    // count runs it again.
    const onRequest = (count: () => number, answer: () => void) =>
      effect(() => {
        if (count() > 0) untracked(answer);
      });
    // Source control is refreshed at once, while the tree waits 300 ms, as the agent may change
    // several files in a row.
    onRequest(this.chat.editRefreshRequest, () => {
      void this.sourceControl().refresh();
      this.ide.scheduleTreeReload(AFTER_EDITS);
    });
    onRequest(this.chat.treeReloadRequest, () => void this.ide.reloadTree());
    onRequest(this.ide.gitRefreshRequest, () => void this.sourceControl().refresh());
    onRequest(this.ide.reloadEditorRequest, () => void this.editor().reloadOpenFiles());
  }

  /**
   * A required input cannot be read in the constructor, so the start waits until here.
   */
  ngOnInit(): void {
    const taskId = this.taskId();
    // `required` only makes the parent bind the input; the id can still be an empty string.
    if (taskId) void this.start(taskId);
    else {
      this.toasts.error(
        'Workspace Error',
        'Task workspace could not start because no task id was provided.',
      );
    }
  }

  private async start(taskId: string): Promise<void> {
    // Services learn of the task before anything is loaded, so changes of it during the loading
    // are noticed.
    this.task.follow(taskId, () => this.ide.scheduleTreeReload());
    this.chat.init(taskId);
    this.ide.init(taskId);
    this.listenToKeys({
      openFolder: () => this.openFolder(),
      closePalette: () => this.closePalette(),
      // `closePalette` answers true if it was open, and then nothing more happens; only a closed
      // palette gets opened.
      togglePalette: () => this.closePalette() || this.openPalette(''),
      showCommands: () => this.openPalette('>'),
      showSearch: () => this.openSearch(),
      showSourceControl: () => this.openSourceControl(),
      format: () => void this.editor().formatActiveFile(),
      save: () => void this.editor().saveActiveFile(),
      toggleTerminal: () => this.terminals.toggle(),
      reloadTree: () => void this.ide.reloadTree(),
      closeFile: () => void this.editor().closeActiveFile(),
      insertFile: () => this.vibe().insertActiveFile(),
      clearChat: () => {
        // Nothing happens while the chat is empty or busy.
        if (this.chat.messages().length > 0 && !this.chat.busy()) void this.chat.clearChat();
      },
    });

    // The files are there first: a long conversation may take its time.
    const tree = this.ide.reloadTree();
    // `allSettled` lets each load end by itself: a chat that fails does not stop the task, and a
    // task that fails is reported while the rest of the start goes on.
    const [task] = await Promise.allSettled([this.task.load(taskId), this.chat.load()]);
    if (task.status === 'rejected') {
      this.toasts.error(
        'Workspace Error',
        'Could not load task. Try closing and reopening this workspace.',
      );
    }
    // Begun before the two loads above and awaited only now, so none of them held it up.
    await tree;
    if (this.wantedFile) {
      // The editor gets to know of which task it is, and takes up the files that were open in it.
      this.application.tick();
      this.openFile(this.wantedFile);
    }
    this.fileIndex.prepare(taskId);
    // A run that has just begun may not have written its files yet.
    if (this.ide.tree().length === 0 && this.task.isRunning()) this.ide.scheduleTreeReload();
  }

  /**
   * Every opening leaves the diff view first. The line is set before the editor is asked to open
   * the file, so it is known when the text appears; without a line the earlier value is not
   * touched.
   */
  protected openFile(path: string, preview = false, line?: number): void {
    this.ide.clearDiff();
    if (line !== undefined) this.ide.focusLine.set(line);
    void this.editor().openFile(path, { preview });
    this.remember(path);
  }

  protected followMove({ from, to }: EntryMove): void {
    this.editor().followMove(from, to);
  }

  protected openPlace({ path, line }: FilePlace): void {
    this.openFile(path, true, line);
  }

  /**
   * An arrow function keeps `this` when it is handed as a value to the search panel, which passes
   * it on to `ReplaceAll.run`.
   */
  protected readonly saveOpenFiles = () => this.editor().saveOpenFiles();

  /**
   * Tells what the user is looking at: a diff on show comes before the active file, and without
   * either there is no view.
   */
  protected readonly userView = (): UserView | undefined => {
    const path = this.ide.activeDiffPath() ?? this.ide.activePath();
    return path === null ? undefined : { path, selection: this.editor().selection() };
  };

  protected openFromPalette(path: string): void {
    this.openFile(path, true);
    this.closePalette();
  }

  protected onActivePathChange(path: string | null): void {
    this.ide.onEditorActivePathChange(path);
    if (path) this.remember(path);
  }

  /**
   * Opening a file can lead here twice, once from `openFile` and once when the editor reports its
   * active path; the list still holds the path once.
   */
  private remember(path: string): void {
    this.recentFiles.update((paths) => withRecentFile(paths, path));
  }

  /** Shows what the agent has changed in the file. */
  protected openAgentChanges({ path, since }: AgentChange): void {
    void this.sourceControl().refresh();
    // `since` is kept with the diff and read again by `undoInFile` as the commit to go back to.
    void this.ide.openDiff(path, since);
  }

  /** Takes back what the agent has changed in the file that is shown. */
  protected async undoInFile(): Promise<void> {
    // Read before the question, so another diff opened while it is on screen does not change which
    // file is restored.
    const [path, since] = [this.ide.activeDiffPath(), this.ide.diffSince()];
    // A diff without `since` has no earlier state to restore.
    if (path === null || !since) return;
    const isSure = await this.confirmations.confirm({
      title: 'Undo the changes in this file?',
      message: `${baseName(path)} goes back to how it was before the agent began. That takes your own later edits in it along.`,
      confirmText: 'Undo in this file',
      danger: true,
      icon: 'undo',
    });
    if (!isSure) return;
    await this.toasts.orTell('Nothing Undone', async () => {
      // The path limits the restore to this file; `ReplaceAll.undo` passes none and restores all
      // of them.
      const { success, error, left = [] } = await this.tasks.gitRestore(this.taskId(), since, path);
      if (!success) throw new Error(error);
      // For a single file, being left as it was means that nothing was undone, so this counts as a
      // failure too.
      if (left.length > 0) throw new Error(left.join('\n'));
      // The restore may have added or removed the file, which the tree has to show.
      await this.ide.reloadTree();
    });
  }

  protected addToChat(path: string): void {
    void this.vibe().addFile(path);
  }

  protected closeDiff(): void {
    // Names the file that can take the place of the diff.
    this.ide.closeDiff(this.editor().firstOpenFilePath());
  }

  protected selectTab(tab: WorkspaceTab): void {
    this.activeTab.set(tab);
    // Git may have changed while another tab was shown, so the state is read each time this one is
    // chosen.
    if (tab === 'git') void this.sourceControl().refresh();
  }

  /**
   * The order matters: the tab has to be selected and rendered before its field can take the
   * focus.
   */
  protected openSearch(): void {
    this.closePalette();
    this.selectTab('search');
    this.showNow();
    this.searchPanel().focusInput();
  }

  private openSourceControl(): void {
    this.closePalette();
    this.selectTab('git');
  }

  /**
   * The palette does not exist until `showPalette` has been rendered, so `show` comes after
   * `showNow`. Called while it is already open, this gives it the new query.
   */
  private openPalette(query: string): void {
    this.paletteQuery.set(query);
    this.showPalette.set(true);
    this.showNow();
    this.palette()?.show(query);
  }

  /** The next letter belongs to the field that was asked for, however fast it is typed. */
  private showNow(): void {
    // `tick` renders at once, where a changed signal alone would wait for Angular's next turn.
    this.application.tick();
  }

  /** Answers whether it was open. */
  protected closePalette(): boolean {
    // Read before it is reset, as `togglePalette` depends on the earlier state.
    const wasOpen = this.showPalette();
    this.showPalette.set(false);
    this.paletteQuery.set('');
    return wasOpen;
  }

  protected onPaletteAction(action: PaletteAction): void {
    // The `Record` type makes the compiler ask for an entry here when a new palette action is
    // added.
    const actions: Record<PaletteAction, () => unknown> = {
      reload: () => this.ide.reloadTree(),
      openFolder: () => this.openFolder(),
      clearVibe: () => this.chat.clearChat(),
      toggleTerminal: () => this.terminals.toggle(),
      formatDocument: () => this.editor().formatActiveFile(),
      insertFile: () => this.vibe().insertActiveFile(),
    };
    this.afterPalette(actions[action]);
  }

  protected openTab(tab: WorkspaceTab): void {
    // Search needs its field focused as well, which selecting the tab alone would not do.
    this.afterPalette(() => (tab === 'search' ? this.openSearch() : this.selectTab(tab)));
  }

  /** Once the palette is gone and has given the focus back. */
  private afterPalette(run: () => unknown): void {
    this.closePalette();
    // The microtask runs after the current handler has finished; an action that moves the focus,
    // such as opening the search, would otherwise lose it again to the closing palette.
    queueMicrotask(() => {
      this.showNow();
      run();
    });
  }

  private openFolder(): void {
    // A failure to open the folder is dropped without a message, and the catch keeps it from
    // becoming an unhandled rejection.
    this.tasks.openWorkspace(this.taskId()).catch(() => undefined);
  }
}
