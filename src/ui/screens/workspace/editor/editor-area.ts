import { Component, input, output } from '@angular/core';

import type { GitDiffLine } from '#shared/records/git';

import type { FilePlace } from '../ide/file-place';

/** The open files of a workspace, one tab each, or the changes of one file. */
@Component({
  selector: 'qx-ide-editor-pane',
  template: `<p>{{ activeDiffPath() ?? activePath() }}</p>`,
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
  readonly diffLoading = input(false);
  /** Why there are no changes to show. */
  readonly diffError = input('');
  /** From 1: the line that the active file is to show. */
  readonly focusLine = input<number | null>(null);

  readonly activePathChange = output<string | null>();
  readonly closeDiffRequest = output();
  readonly fileMissing = output<string>();
  readonly definitionRequest = output<FilePlace>();

  async openFile(path: string, _options?: { readonly preview?: boolean }): Promise<void> {
    this.activePathChange.emit(path);
  }

  async formatActiveFile(): Promise<void> {}

  async saveActiveFile(): Promise<void> {}

  /** Answers false when no file is open. */
  closeActiveFile(): boolean {
    return false;
  }

  /** Reads again what has changed on disk and has no unsaved changes here. */
  async reloadOpenFiles(): Promise<void> {}

  firstOpenFilePath(): string | null {
    return null;
  }
}
