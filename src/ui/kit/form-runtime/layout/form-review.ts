/*
 * Lists the entered values step by step, each step with a button that leads back to it. The list
 * is derived from the session's steps, rules and values, so it changes with them and holds no
 * state of its own. Fields that the rules hide and those that take no input are left out, and a
 * step with nothing left to list has no section.
 */
import { Component, computed, inject } from '@angular/core';

import { isInput } from '#shared/forms/field-types';
import { valueOfKey } from '#shared/forms/form-values';

import { FormSession } from '../form-session';
import { reviewLines } from './review-lines';
import { visibleGroups } from './runtime-steps';

/** All that was entered, for a last look. */
@Component({
  selector: 'qx-form-review',
  template: `
    @for (part of parts(); track part.step) {
      <section>
        <header>
          <h3>{{ part.title }}</h3>
          <button
            type="button"
            class="qx-button qx-button-ghost qx-button-small"
            [attr.aria-label]="'Change ' + part.title"
            (click)="session.goStep(part.step)"
          >
            Change
          </button>
        </header>
        <dl>
          @for (entry of part.entries; track entry.id) {
            <div>
              <dt>{{ entry.label }}</dt>
              <dd [class.missing]="entry.text === 'Not provided'">{{ entry.text }}</dd>
            </div>
          }
        </dl>
      </section>
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-5);
    }

    header {
      display: flex;
      align-items: center;
      justify-content: space-between;
      margin-block-end: var(--qx-space-1);
    }

    h3 {
      font-size: var(--qx-type-title);
      font-weight: 600;
    }

    dl {
      margin: 0;
      border-block-start: 1px solid var(--qx-border);
      font-size: var(--qx-type-control);
    }

    dl > div {
      display: grid;
      grid-template-columns: minmax(6rem, 13rem) minmax(0, 1fr);
      gap: var(--qx-space-4);
      padding-block: 0.5rem;
      border-block-end: 1px solid var(--qx-border);
    }

    dt {
      color: var(--qx-text-muted);
    }

    dd {
      max-height: 10rem;
      margin: 0;
      overflow: auto;
      white-space: pre-wrap;
      overflow-wrap: anywhere;
    }

    .missing {
      color: var(--qx-text-faint);
    }
  `,
})
export class FormReviewComponent {
  protected readonly session = inject(FormSession);

  /**
   * `undefined` leaves no field out, so the workbench's catalog is listed too, although the form
   * draws it in a column of its own. The template compares an entry's text with exactly "Not
   * provided" to draw it fainter.
   */
  protected readonly parts = computed(() => {
    const { session } = this;
    const values = session.runValues();
    // The index is taken before empty steps are dropped, because `goStep` counts in the session's
    // full list. If the second of three steps has no entries, the parts carry 0 and 2, and
    // "Change" on the latter still opens the third step. Numbering after the filter would open the
    // wrong one. An untitled step is named from the same index, so that one would be "Step 3".
    return session
      .steps()
      .map((step, index) => ({
        step: index,
        title: step.title || `Step ${index + 1}`,
        entries: visibleGroups(step, session.runtimeState(), undefined)
          .flatMap(({ fields }) => fields)
          .filter(({ type }) => isInput(type))
          .map((field) => ({
            id: field.id,
            label: field.label,
            text: reviewLines(field, valueOfKey(values, field.key)),
          })),
      }))
      .filter(({ entries }) => entries.length > 0);
  });
}
