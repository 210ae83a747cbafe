/*
 * Shows the outcome of a provider test as a message in the colour of success or danger, with the
 * latency if there is one. It keeps no state and reads everything from its one input. Suggestions
 * and diagnostics appear only if their lists have entries, and the diagnostics stay folded until
 * the user opens them. The status of a diagnostic line becomes its CSS class, and the styles here
 * colour warn and error.
 */
import { Component, input } from '@angular/core';

import type { ProviderTestResult } from '#shared/records/provider';

import { IconComponent } from '../../kit/icon/icon';

/** How a service answered a trial call, and what to change if it did not. */
@Component({
  selector: 'qx-test-result',
  imports: [IconComponent],
  template: `
    <p class="message" [class.ok]="result().ok">
      <qx-icon [name]="result().ok ? 'check-circle' : 'alert'" [size]="15" />
      <span>
        {{ result().message }}
        @if (result().latencyMs !== undefined) {
          ({{ result().latencyMs }}ms)
        }
      </span>
    </p>
    @if (result().suggestions?.length) {
      <ul>
        @for (suggestion of result().suggestions; track suggestion) {
          <li>{{ suggestion }}</li>
        }
      </ul>
    }
    @if (result().diagnostics?.length) {
      <details>
        <summary>What was tried</summary>
        <dl>
          @for (line of result().diagnostics; track $index) {
            <dt>{{ line.label }}</dt>
            <dd [class]="line.status">{{ line.value }}</dd>
          }
        </dl>
      </details>
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-1);
      min-width: 0;
      font-size: var(--qx-type-small);
    }

    .message {
      display: flex;
      gap: var(--qx-space-2);
      color: var(--qx-danger);
      font-weight: 500;
      overflow-wrap: anywhere;
    }

    .message.ok {
      color: var(--qx-success);
    }

    ul {
      padding-inline-start: calc(15px + var(--qx-space-2));
    }

    summary {
      width: fit-content;
      color: var(--qx-text-muted);
      cursor: pointer;
    }

    summary:hover {
      color: var(--qx-text);
    }

    dl {
      display: grid;
      grid-template-columns: fit-content(45%) minmax(0, 1fr);
      gap: 0.125rem var(--qx-space-3);
      margin: var(--qx-space-1) 0 0;
    }

    dt {
      color: var(--qx-text-muted);
      overflow-wrap: anywhere;
    }

    dd {
      margin: 0;
      overflow-wrap: anywhere;
    }

    .warn {
      color: var(--qx-warning);
    }

    .error {
      color: var(--qx-danger);
    }
  `,
})
export class TestResultComponent {
  /**
   * The template compares latencyMs with undefined, so a latency of 0 still shows as (0ms).
   * Suggestions are tracked by their own text and should differ from one another, while
   * diagnostics are tracked by position and may repeat.
   */
  readonly result = input.required<ProviderTestResult>();
}
