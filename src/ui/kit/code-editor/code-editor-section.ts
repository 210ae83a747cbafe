/*
 * Shows the kit's code editor in three states and, once asked for, a comparison, fed from two
 * constant texts. What is typed in the first editor goes into `script`, which comes back as that
 * editor's value and is also the changed side of the comparison. The git marks and the conflict
 * lines are constants, so nothing here works them out anew while the user types.
 */
import { Component, signal } from '@angular/core';

import { CodeEditorComponent } from './code-editor';
import { DiffEditorComponent } from './diff-editor';

const SCRIPT = `const prices = [12, 30, 8];

/** What all of it costs. */
export function total(): number {
  return prices.reduce((sum, price) => sum + price, 0);
}
`;

const CONFLICT = `export const port = 8080;
<<<<<<< HEAD
export const host = 'localhost';
=======
export const host = '127.0.0.1';
>>>>>>> feature
`;

/** The code editor in its states, for the page that shows the kit. */
@Component({
  selector: 'qx-code-editor-section',
  imports: [CodeEditorComponent, DiffEditorComponent],
  template: `
    <figure>
      <figcaption>With changes since the last commit</figcaption>
      <qx-code-editor
        path="total.ts"
        [value]="script()"
        [gitChanges]="changes"
        (valueChange)="script.set($event)"
      />
    </figure>
    <figure>
      <figcaption>With a conflict</figcaption>
      <qx-code-editor path="address.ts" [value]="conflict" [conflicts]="conflicts" />
    </figure>
    <figure>
      <figcaption>Only to be read</figcaption>
      <qx-code-editor readOnly path="total.ts" [value]="original" />
    </figure>
    @if (compares()) {
      <figure>
        <figcaption>What has changed</figcaption>
        <qx-diff-editor path="total.ts" [original]="original" [modified]="script()" />
      </figure>
    } @else {
      <button type="button" class="qx-button" (click)="compares.set(true)">Compare…</button>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(26rem, 100%), 1fr));
      gap: var(--qx-space-4);
    }

    figure {
      display: grid;
      min-width: 0;
      margin: 0;
      gap: var(--qx-space-2);
    }

    figcaption {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    button {
      place-self: start;
    }

    qx-code-editor,
    qx-diff-editor {
      height: 12rem;
      overflow: hidden;
      border: 1px solid var(--qx-border);
      border-radius: var(--qx-radius);
    }
  `,
})
export class CodeEditorSectionComponent {
  protected readonly original = SCRIPT;
  /**
   * Puts one more price on the first line, so that there is a change to show from the start. The
   * searched text must stay in `SCRIPT`: without a match, `replace` gives the text back as it was.
   */
  protected readonly script = signal(SCRIPT.replace('12, 30, 8', '12, 30, 8, 5'));
  /** It brings its first change into view, and the page with it: not before it is asked for. */
  protected readonly compares = signal(false);
  protected readonly changes = { added: [3], modified: [1], removed: [6] };
  protected readonly conflict = CONFLICT;
  protected readonly conflicts = [{ startLine: 1, separatorLine: 3, endLine: 5 }];
}
