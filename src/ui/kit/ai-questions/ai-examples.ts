/*
 * Shows example prompts as buttons and emits, on a press, the whole text that should now stand in
 * the owner's field. The component does not change that text itself: the owner passes it in
 * through `text` and takes the new one from `choose`. With no examples nothing is drawn.
 */
import { Component, input, output } from '@angular/core';

import { IconComponent } from '../icon/icon';

/** Prompts to begin with. */
@Component({
  selector: 'qx-ai-examples',
  imports: [IconComponent],
  template: `
    @if (examples().length > 0) {
      <h3><qx-icon name="sparkles" [size]="12" />Try one:</h3>
      <ul>
        @for (example of examples(); track example) {
          <li>
            <button type="button" (click)="choose.emit(withExample(example))">
              <span>{{ example }}</span>
              <qx-icon name="arrow-right" [size]="13" />
            </button>
          </li>
        }
      </ul>
    }
  `,
  styles: `
    h3 {
      display: flex;
      align-items: center;
      gap: 0.3rem;
      margin-block-end: var(--qx-space-1);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      font-weight: 500;
    }

    ul {
      display: flex;
      flex-wrap: wrap;
      gap: 0.375rem;
    }

    button {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
      min-height: var(--qx-control-small);
      padding: 0.25rem 0.625rem;
      border: 0;
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      text-align: start;
      cursor: pointer;
    }

    button:hover {
      background: var(--qx-surface-3);
      color: var(--qx-text);
    }
  `,
})
export class AiExamplesComponent {
  readonly examples = input.required<readonly string[]>();
  /** What stands there now. */
  readonly text = input('');
  /** The text with the example: in place of another one, but below what somebody wrote. */
  readonly choose = output<string>();

  /**
   * With the examples `Shorter` and `Longer`, a text of `Longer` becomes `Shorter` when that is
   * pressed. `Call it Waves.` becomes `Call it Waves.` with `Shorter` on the next line, and a
   * second press leaves it as it is.
   */
  protected withExample(example: string): string {
    const text = this.text().trim();
    // Both sides are trimmed, so blanks around an example do not make it count as somebody's own
    // words. An empty text is not their own either, and the example simply fills it.
    const isOwn = text && !this.examples().some((other) => other.trim() === text);
    if (!isOwn) return example;
    // An example already found anywhere in the text is not added twice; the text then goes back
    // untrimmed, just as it was.
    return text.includes(example.trim()) ? this.text() : `${text}\n${example}`;
  }
}
