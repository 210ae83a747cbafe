import { Component, input, model } from '@angular/core';

import { VERBATIM_PASSAGE_LIMIT_MAX } from '#shared/records/knowledge';

import { SelectComponent } from '../../kit/select/select';

const LIMITS = [
  { value: 1, label: 'Best match only' },
  { value: 2, label: 'Top 2 passages' },
  { value: 3, label: 'Top 3 passages' },
  { value: 0, label: `Every match (up to ${VERBATIM_PASSAGE_LIMIT_MAX})` },
];

/** Whether answers from a document are written by a model, or quote it. */
@Component({
  selector: 'qx-answer-mode',
  imports: [SelectComponent],
  template: `
    <div>
      <label class="qx-choice">
        <input
          #choice
          type="checkbox"
          aria-describedby="answer-mode-help"
          [checked]="enhanceWithAi()"
          [disabled]="disabled()"
          (change)="enhanceWithAi.set(choice.checked)"
        />
        Improve answers with AI
      </label>
      <p class="qx-hint" id="answer-mode-help">
        @if (enhanceWithAi()) {
          An AI model reads the matching passages and writes a reply in its own words.
        } @else {
          Off — Orvane returns {{ passages() }} word for word. Nothing is rewritten, and no AI model
          is used.
        }
      </p>
    </div>
    @if (!enhanceWithAi()) {
      <div class="qx-field">
        <span class="qx-label">How much of the document to show</span>
        <qx-select
          ariaLabel="How much of the document to show"
          [searchable]="false"
          [options]="limits"
          [disabled]="disabled()"
          [value]="passageLimit()"
          (valueChange)="passageLimit.set($event ?? 0)"
        />
        <p class="qx-hint">Each answer shows this many matching passages, best match first.</p>
      </div>
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-4);
    }

    /* Under the words, not under the box. */
    #answer-mode-help {
      margin: 0.125rem 0 0 1.5rem;
    }
  `,
})
export class AnswerModeComponent {
  readonly enhanceWithAi = model.required<boolean>();
  readonly passageLimit = model.required<number>();
  readonly disabled = input(false);
  /** What an answer quotes. */
  readonly passages = input('the matching passages');

  protected readonly limits = LIMITS;
}
