import { Dialog } from '@angular/cdk/dialog';
import { Component, type OnDestroy, effect, inject, input, output, untracked } from '@angular/core';

import { openDialog } from '../../../../kit/dialog/open-dialog';
import { IconComponent } from '../../../../kit/icon/icon';
import { CanvasDocument } from './canvas-document';
import { CanvasModesComponent } from './canvas-modes';
import { CanvasToolsComponent } from './canvas-tools';
import { CanvasWorkAreaComponent } from './canvas-work-area';

const PAUSE_MS = 600;

/** A page or a Markdown text of an answer, drawn, with its source to edit. */
@Component({
  selector: 'qx-html-canvas',
  imports: [CanvasModesComponent, CanvasToolsComponent, CanvasWorkAreaComponent, IconComponent],
  providers: [CanvasDocument],
  templateUrl: './html-canvas.html',
  styleUrl: './html-canvas.css',
})
export class HtmlCanvasComponent implements OnDestroy {
  protected readonly canvas = inject(CanvasDocument);
  private readonly dialog = inject(Dialog);

  readonly source = input<string | null>();
  /** A page, whatever the type says. */
  readonly html = input<string | null>();
  readonly artifactType = input('html');
  readonly titleText = input('');

  /** Every change by the user. */
  readonly codeChange = output<string>();
  /**
   * The text to store: once the typing has paused, or when the canvas goes. Never an empty one, as an
   * answer without a page has no canvas to go on in.
   */
  readonly settled = output<string>();

  private unsettled: string | undefined;
  private pause: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    this.canvas.edited = (code) => {
      this.codeChange.emit(code);
      this.unsettled = code;
      clearTimeout(this.pause);
      this.pause = setTimeout(() => this.settle(), PAUSE_MS);
    };
    effect(() => {
      const page = this.html();
      const isMarkdown = page == null && this.artifactType() === 'markdown';
      const text = page ?? this.source() ?? '';
      const title = this.titleText();
      untracked(() => {
        this.canvas.artifactType.set(isMarkdown ? 'markdown' : 'html');
        if (title) this.canvas.title.set(title);
        this.canvas.give(text);
      });
    });
  }

  ngOnDestroy(): void {
    this.settle();
  }

  protected async openFullscreen(): Promise<void> {
    const { CanvasWorkbenchDialogComponent } = await import('./canvas-workbench-dialog');
    const code = await openDialog<string>(this.dialog, CanvasWorkbenchDialogComponent, {
      ariaLabel: this.canvas.title(),
      data: this.canvas.state(),
    });
    if (code !== undefined && code !== this.canvas.code()) this.canvas.onCodeInput(code);
  }

  private settle(): void {
    clearTimeout(this.pause);
    if (this.unsettled?.trim()) {
      this.canvas.stored = this.unsettled;
      this.settled.emit(this.unsettled);
    }
    this.unsettled = undefined;
  }
}
