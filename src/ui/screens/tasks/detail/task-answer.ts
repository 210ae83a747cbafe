/*
 * Renders the reply of a run as Markdown, and lets the user copy it or save it as a document. The
 * HTML is computed from the reply and from the diagram pictures, so a change in either renders it
 * again. Copying switches the button to 'Copied' for a moment, by a signal and a timer that the
 * component clears when it is destroyed. Failed copies, of the whole or of a code block, end in
 * the same message.
 */
import { Component, DestroyRef, computed, inject, input, signal } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';

import { TASK_ANSWER_PATH } from '#shared/records/task';
import { answerAsMarkdown } from '#shared/text/code-block';

import { IconComponent } from '../../../kit/icon/icon';
import { createDiagramPictures } from '../../../kit/markdown/diagram-pictures';
import { handleCodeBlockClick } from '../../../kit/markdown/handle-code-block-click';
import { renderMarkdown } from '../../../kit/markdown/render-markdown';
import { copyToClipboard } from '../../../kit/small/clipboard';
import { ToastService } from '../../../services/toast';
import { ExportMenuComponent } from './export-menu';

/**
 * In milliseconds, how long the button says 'Copied'.
 */
const CONFIRMATION = 2000;

/** What the run has answered, as a document. */
@Component({
  selector: 'qx-task-answer',
  imports: [ExportMenuComponent, IconComponent],
  template: `
    <header>
      <h2>Answer</h2>
      <button
        type="button"
        class="qx-button qx-button-small"
        title="Copy the answer as Markdown"
        (click)="copyReply()"
      >
        <qx-icon [name]="copied() ? 'check' : 'copy'" [size]="13" />
        {{ copied() ? 'Copied' : 'Copy' }}
      </button>
      <qx-export-menu label="Save the answer as a document" [taskId]="taskId()" [path]="path" />
    </header>
    <div class="qx-markdown" [innerHTML]="html()" (click)="onClick($event)"></div>
  `,
  styles: `
    header {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
      margin-bottom: var(--qx-space-3);
    }

    h2 {
      margin-inline-end: auto;
      font-size: var(--qx-type-title);
    }
  `,
})
export class TaskAnswerComponent {
  readonly taskId = input.required<string>();
  readonly reply = input.required<string>();
  protected readonly path = TASK_ANSWER_PATH;

  private readonly sanitizer = inject(DomSanitizer);
  private readonly toasts = inject(ToastService);
  /**
   * At most one timer is pending. It is kept so that another copy or the end of the component can
   * stop it.
   */
  private revert: ReturnType<typeof setTimeout> | undefined;
  protected readonly copied = signal(false);
  /**
   * Given as a function, because a required input has no value yet while the fields are set up.
   */
  private readonly diagrams = createDiagramPictures(() => this.reply());
  // The renderer escapes all that comes from the reply.
  protected readonly html = computed(() =>
    this.sanitizer.bypassSecurityTrustHtml(
      renderMarkdown(answerAsMarkdown(this.reply()), {
        interactive: true,
        linksPictures: true,
        pictures: this.diagrams(),
      }),
    ),
  );

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.revert));
  }

  protected onClick(event: Event): void {
    // One listener on the container serves every code block, as elements put in through innerHTML
    // carry no Angular bindings.
    handleCodeBlockClick(event, { onCopyFailed: () => this.tellFailure() });
  }

  protected async copyReply(): Promise<void> {
    // Takes the reply as it came, not the form prepared for rendering. A failure returns before
    // the button can claim success.
    if (!(await copyToClipboard(this.reply()))) return this.tellFailure();
    this.copied.set(true);
    // Stops the timer of an earlier copy. With copies at 0 and 1500 ms the label then stays until
    // 3500, where the first timer would have ended it at 2000.
    clearTimeout(this.revert);
    this.revert = setTimeout(() => this.copied.set(false), CONFIRMATION);
  }

  private tellFailure(): void {
    this.toasts.error('Not Copied', 'The clipboard is not available.');
  }
}
