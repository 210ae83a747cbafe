import { Component, computed, inject, input } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';

import { handleCodeBlockClick } from '../../../kit/markdown/handle-code-block-click';
import { renderMarkdown } from '../../../kit/markdown/render-markdown';
import { ToastService } from '../../../services/toast';

/** What a model has written. */
@Component({
  selector: 'qx-answer-text',
  template: `<div
    class="qx-markdown"
    dir="auto"
    [innerHTML]="html()"
    (click)="onClick($event)"
  ></div>`,
  styles: `
    :host {
      --qx-markdown-width: none;
      /* To the edge of the chat. */
      --qx-markdown-table-width: min(100cqi, 50cqi + var(--chat-width) / 2);

      display: block;
      min-width: 0;
    }
  `,
})
export class AnswerTextComponent {
  readonly text = input.required<string>();

  private readonly sanitizer = inject(DomSanitizer);
  private readonly toasts = inject(ToastService);
  // The renderer escapes all that comes from the model.
  protected readonly html = computed(() =>
    this.sanitizer.bypassSecurityTrustHtml(
      renderMarkdown(this.text(), { interactive: true, linksPictures: true }),
    ),
  );

  protected onClick(event: Event): void {
    handleCodeBlockClick(event, {
      onCopyFailed: () => this.toasts.error('Copy Failed', 'Could not access the clipboard.'),
    });
  }
}
