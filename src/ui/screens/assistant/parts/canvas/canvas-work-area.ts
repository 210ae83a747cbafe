/*
 * Shows the editor, the preview or both: "split" passes both conditions of the template, the other
 * modes one. What is typed goes through onCodeInput into the CanvasDocument, whose code signal
 * feeds the editor, the counts and the preview, so the two sides need no link between them. A side
 * that the mode leaves out is removed, not hidden, and is built anew when it returns.
 */
import { Component, booleanAttribute, inject, input } from '@angular/core';

import { CodeEditorComponent } from '../../../../kit/code-editor/code-editor';
import { CanvasDocument } from './canvas-document';
import { CanvasPreviewComponent } from './canvas-preview';

/** The source of a canvas, what it looks like, or both side by side. */
@Component({
  selector: 'qx-canvas-work-area',
  imports: [CanvasPreviewComponent, CodeEditorComponent],
  template: `
    @if (canvas.mode() !== 'preview') {
      <div class="source">
        <p class="bar">
          <span>{{ canvas.isMarkdown() ? 'Markdown' : 'HTML5' }}</span>
          <span>
            {{ canvas.lineCount() }} lines · {{ canvas.code().length }}
            {{ isLarge() ? 'characters' : 'chars' }}
          </span>
        </p>
        <qx-code-editor
          [path]="'canvas.' + canvas.extension()"
          [value]="canvas.code()"
          (valueChange)="canvas.onCodeInput($event)"
        />
      </div>
    }
    @if (canvas.mode() !== 'code') {
      <qx-canvas-preview />
    }
  `,
  styles: `
    :host {
      display: flex;
      min-width: 0;
      min-height: 0;
    }

    .source,
    qx-canvas-preview {
      flex: 1 1 0;
      min-width: 0;
    }

    .source {
      display: flex;
      flex-direction: column;
    }

    .source + qx-canvas-preview {
      border-inline-start: 1px solid var(--qx-border);
    }

    .bar {
      display: flex;
      flex: none;
      justify-content: space-between;
      padding: var(--qx-space-1) var(--qx-space-3);
      border-bottom: 1px solid var(--qx-border);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      font-variant-numeric: tabular-nums;
    }

    qx-code-editor {
      flex: 1 1 0;
    }
  `,
})
export class CanvasWorkAreaComponent {
  protected readonly canvas = inject(CanvasDocument);
  /**
   * The transform lets the bare attribute count as true. It changes nothing but the wording of the
   * bar, "characters" instead of "chars".
   */
  readonly isLarge = input(false, { transform: booleanAttribute });
}
