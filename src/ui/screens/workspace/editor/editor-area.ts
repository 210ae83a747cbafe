import {
  Component,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';

import type { SelectedLines } from '#shared/records/chat-coding';
import type { GitDiffLine } from '#shared/records/git';
import { pageAddress } from '#shared/page-address';
import { WORKSPACE_FILE_SCHEME } from '#shared/workspace-files';

import { type TextPlace, loadEditor } from '../../../kit/code-editor/code-editor';
import { DiffEditorComponent } from '../../../kit/code-editor/diff-editor';
import { EditorMemory } from '../../../kit/code-editor/editor-memory';
import type { FilePlace } from '../../../kit/code-editor/file-place';
import { PageStateComponent } from '../../../kit/page/page-state';
import { SkeletonComponent } from '../../../kit/page/skeleton';
import { DiffHeaderComponent } from './diff/diff-header';
import { EditorStatusComponent } from './files/editor-status';
import { EditorTabsComponent } from './files/editor-tabs';
import { FileHeaderComponent } from './files/file-header';
import { baseName } from '../base-name';
import { gitMarksOf } from './files/git-marks';
import { NoFileComponent } from './files/no-file';
import { isModified } from './files/open-file';
import { OpenFiles } from './files/open-files';
import { IdeFilePreviewComponent } from './media/file-preview';
import { IdeImageViewerComponent } from './media/image-viewer';
import { TextViewComponent } from './text/text-view';

/** The open files of a workspace, one tab each, or the changes of one file. */
@Component({
  selector: 'qx-ide-editor-pane',
  imports: [
    DiffEditorComponent,
    DiffHeaderComponent,
    EditorStatusComponent,
    EditorTabsComponent,
    FileHeaderComponent,
    IdeFilePreviewComponent,
    IdeImageViewerComponent,
    NoFileComponent,
    PageStateComponent,
    SkeletonComponent,
    TextViewComponent,
  ],
  providers: [EditorMemory],
  templateUrl: './editor-area.html',
  styleUrl: './editor-area.css',
})
export class IdeEditorAreaComponent {
  readonly taskId = input.required<string>();
  readonly hasGit = input(false);
  readonly activePath = input<string | null>(null);
  /** While this is set, the changes of that file show in place of the tabs. */
  readonly activeDiffPath = input<string | null>(null);
  readonly activeDiffOriginal = input('');
  readonly activeDiffModified = input('');
  readonly diffLines = input<readonly GitDiffLine[]>([]);
  /** They are those of an agent, which can be taken back. */
  readonly canUndoDiff = input(false);
  readonly diffLoading = input(false);
  /** Why there are no changes to show. */
  readonly diffError = input('');
  /** From 1: the line that the active file is to show. */
  readonly focusLine = input<number | null>(null);

  readonly activePathChange = output<string | null>();
  readonly closeDiffRequest = output();
  readonly undoDiffRequest = output();
  readonly fileMissing = output<string>();
  readonly definitionRequest = output<FilePlace>();

  protected readonly files = new OpenFiles({
    taskId: this.taskId,
    activePath: this.activePath,
    activate: (path) => this.activePathChange.emit(path),
    reportMissing: (path) => this.fileMissing.emit(path),
  });
  protected readonly gitChanges = gitMarksOf(this.files, this.hasGit);
  protected readonly textView = viewChild(TextViewComponent);
  private readonly injector = inject(Injector);
  /** The file that `focusLine` is about, until the user turns to another one. */
  private readonly openedPath = signal<string | null>(null);
  protected readonly lineOf = computed(() =>
    this.openedPath() === this.activePath() ? this.focusLine() : null,
  );
  protected readonly cursorPos = linkedSignal<string | null, TextPlace>({
    source: this.activePath,
    computation: () => ({ line: 1, col: 1 }),
  });
  protected readonly fileUrl = computed(() => {
    const parts = [this.taskId(), ...(this.activePath()?.split('/') ?? [])];
    return pageAddress(
      `${WORKSPACE_FILE_SCHEME}://files/${parts.map(encodeURIComponent).join('/')}`,
    );
  });
  protected readonly baseName = baseName;

  constructor() {
    // The first file then opens at once.
    void loadEditor();
    let isRestored = false;
    effect(() => {
      if (isRestored || !this.taskId()) return;
      isRestored = true;
      void untracked(() => this.files.restoreTabs());
    });
    effect(() => {
      const path = this.activePath();
      if (path === null) return;
      untracked(() => {
        this.files.visit(path);
        if (path !== this.openedPath()) this.openedPath.set(null);
      });
    });
  }

  async openFile(path: string, options?: { readonly preview?: boolean }): Promise<void> {
    this.openedPath.set(path);
    // Also where the file is in view already, and its line was asked for before.
    afterNextRender(() => this.textView()?.turnTo(this.lineOf()), { injector: this.injector });
    await this.files.openFile(path, options);
  }

  async formatActiveFile(): Promise<void> {
    const file = this.files.activeFile();
    if (file) await this.files.formatFile(file.path);
  }

  async saveActiveFile(): Promise<void> {
    const file = this.files.activeFile();
    if (file) await this.files.save(file.path);
  }

  /**
   * Writes every file with unsaved changes, before something changes files on disk. Answers false
   * when one could not be written.
   */
  async saveOpenFiles(): Promise<boolean> {
    const unsaved = this.files.openFiles().filter(isModified);
    await Promise.all(unsaved.map(({ path }) => this.files.save(path)));
    return !this.files.openFiles().some(isModified);
  }

  /** The lines that are selected in the file that is shown. */
  selection(): SelectedLines | undefined {
    return this.textView()?.selection();
  }

  /** A file or folder has another path now. */
  followMove(from: string, to: string): void {
    this.files.followMove(from, to);
  }

  /** Answers false when no file is open. */
  closeActiveFile(): boolean {
    const file = this.files.activeFile();
    if (file) void this.files.closeFile(file.path);
    return file !== undefined;
  }

  /** Reads again what has changed on disk and has no unsaved changes here. */
  reloadOpenFiles(): Promise<void> {
    return this.files.reloadOpenFiles();
  }

  firstOpenFilePath(): string | null {
    return this.files.firstPath();
  }
}
