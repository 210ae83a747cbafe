/*
 * Shows an editable and a read-only editor over one signal, so that what is typed in the first
 * appears in the second.
 */
import { Component, signal } from '@angular/core';

import { MarkdownEditorComponent } from './markdown-editor';

/**
 * Holds two levels of headings, bold text and a list, which gives outline and preview something to
 * show.
 */
const PLAN = `# Weekly report

Written every **Friday**, for the whole team.

## What it tells

- Which orders came in
- What is still open
`;

/** The Markdown editor in its states, for the page that shows the kit. */
@Component({
  selector: 'qx-markdown-editor-section',
  imports: [MarkdownEditorComponent],
  template: `
    <qx-markdown-editor path="report.md" [value]="text()" (valueChange)="text.set($event)" />
    <qx-markdown-editor readOnly path="report.md" [value]="text()" />
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-4);
    }

    qx-markdown-editor {
      height: 18rem;
      overflow: hidden;
      border: 1px solid var(--qx-border);
      border-radius: var(--qx-radius);
    }
  `,
})
export class MarkdownEditorSectionComponent {
  protected readonly text = signal(PLAN);
}
