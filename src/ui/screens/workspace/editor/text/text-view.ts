import { Component, computed, effect, input, output, untracked, viewChild } from '@angular/core';

import type { SelectedLines } from '#shared/records/chat-coding';

import { CodeEditorComponent, type TextPlace } from '../../../../kit/code-editor/code-editor';
import type { FilePlace } from '../../../../kit/code-editor/file-place';
import type { ConflictBlock, GitLineChanges } from '../../../../kit/code-editor/text-marks';
import { IconComponent } from '../../../../kit/icon/icon';
import { ResultPreviewComponent } from '../../../../kit/result/result-preview';
import { baseName } from '../../base-name';
import { hasPreviewModes } from '../files/open-file';
import type { OpenFiles } from '../files/open-files';
import { parseConflictBlocks, resolveConflictBlock } from './conflict-blocks';
import { ConflictBarComponent } from './conflict-bar';
import { scriptLanguages } from './script-languages';
import { svgPreview } from './svg-preview';

/** A text file: its text, what it looks like, or both side by side. */
@Component({
  selector: 'qx-text-view',
  imports: [CodeEditorComponent, ConflictBarComponent, IconComponent, ResultPreviewComponent],
  templateUrl: './text-view.html',
  styleUrl: './text-view.css',
})
export class TextViewComponent {
  readonly files = input.required<OpenFiles>();
  readonly path = input.required<string>();
  readonly gitChanges = input<GitLineChanges | null>(null);
  readonly focusLine = input<number | null>(null);

  readonly cursorChange = output<TextPlace>();
  readonly definitionOpen = output<FilePlace>();

  private readonly editor = viewChild(CodeEditorComponent);

  protected readonly file = computed(() => this.files().get(this.path()));
  protected readonly text = computed(() => this.file()?.content ?? '');
  private readonly languageOf = scriptLanguages();
  protected readonly language = computed(() => this.languageOf(this.files().taskId(), this.path()));
  protected readonly name = computed(() => baseName(this.path()));
  protected readonly viewMode = computed(() => {
    const file = this.file();
    return file && hasPreviewModes(file) ? file.viewMode : 'code';
  });
  protected readonly conflicts = computed(() => parseConflictBlocks(this.text()));
  protected readonly svg = computed(() =>
    this.file()?.kind === 'svg' && this.viewMode() !== 'code' ? svgPreview(this.text()) : null,
  );

  constructor() {
    // What was read again, or settled here, shows even where the user is about to write. The files
    // know each change at once: nothing that comes from them is older than the editor's text.
    effect(() => {
      const text = this.text();
      untracked(() => this.editor()?.showText(text));
    });
  }

  /** The user has turned to this file: to its line, if there is one, and to write in it. */
  turnTo(line: number | null): void {
    if (line !== null) this.editor()?.revealLine(line);
    // What the user came from may go only now.
    setTimeout(() => this.editor()?.takeFocus());
  }

  selection(): SelectedLines | undefined {
    return this.editor()?.selection();
  }

  protected showConflict({ startLine }: ConflictBlock): void {
    this.editor()?.revealLine(startLine + 1);
  }

  protected acceptConflict(choice: ConflictChoice): void {
    this.files().onEdit(this.path(), resolveConflictBlock(this.text(), choice.block, choice.side));
  }
}

type ConflictChoice = Parameters<ConflictBarComponent['accept']['emit']>[0];
