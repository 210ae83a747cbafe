/*
 * Shows headings, paragraphs, notices, dividers and spacers, chosen by the type of the field; a
 * type without a case of its own becomes an empty space. The help text serves as the note, with
 * answers from the session filled in.
 */
import { Component, computed, inject } from '@angular/core';

import { valueText } from '#shared/forms/form-values';

import { FieldDirective } from '../field-control';
import { FormSession } from '../form-session';

/**
 * The key is whatever stands between the braces, spaces included, but no brace itself. replaceAll
 * throws without the g flag.
 */
const ANSWER = /\{\{([^{}]+)\}\}/g;

/** What a form says between its fields. */
@Component({
  selector: 'qx-display-block',
  template: `
    @let item = field();
    @switch (item.type) {
      @case ('heading') {
        <h4>{{ item.label }}</h4>
        <p class="qx-hint">{{ note() }}</p>
      }
      @case ('paragraph') {
        <p>{{ note() || item.label }}</p>
      }
      @case ('notice') {
        <div class="qx-note" role="note">
          <div>
            <strong>{{ item.label }}</strong>
            <p>{{ note() }}</p>
          </div>
        </div>
      }
      @case ('divider') {
        <hr />
      }
      @default {
        <div class="space"></div>
      }
    }
  `,
  styles: `
    :host {
      display: block;
      max-width: 75ch;
      font-size: var(--qx-type-body);
      white-space: pre-line;
    }

    :host:has(hr) {
      max-width: none;
    }

    h4 {
      font-size: var(--qx-type-title);
      font-weight: 600;
    }

    :empty:not(hr, .space) {
      display: none;
    }

    .qx-note p {
      color: var(--qx-text-muted);
    }

    hr {
      margin: 0;
      border: 0;
      border-top: 1px solid var(--qx-border);
    }

    .space {
      height: var(--qx-space-4);
    }
  `,
})
export class DisplayBlockComponent extends FieldDirective {
  private readonly session = inject(FormSession);

  /** A key such as {{ name }} stands for the answer to its field. */
  protected readonly note = computed(() =>
    (this.field().helpText ?? '').replaceAll(ANSWER, (token, written: string) => {
      const key = written.trim();
      // Read inside the computed, so the note changes along with the answers.
      const values = this.session.shownValues();
      // Only own keys count, so {{ toString }} does not find a method of the prototype. A token
      // without an answer stays as written, braces and all.
      return Object.hasOwn(values, key) ? valueText(values[key]) : token;
    }),
  );
}
