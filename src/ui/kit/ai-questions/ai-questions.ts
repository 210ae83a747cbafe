/*
 * Shows the questions and writes each answer back to the parent through a two-way model, keyed by
 * question id. It checks nothing itself; AiGeneration.answer() finds missing answers.
 */
import { Component, input, model } from '@angular/core';

import type { ClarifyQuestion } from '#shared/workflow/drafting/clarify-questions';

import { SelectComponent } from '../select/select';
import type { SelectOption } from '../select/select-option';
import type { ClarifyAnswers } from './ai-generation';

/** The form for what a model wants to know before it begins. */
@Component({
  selector: 'qx-ai-questions',
  imports: [SelectComponent],
  templateUrl: './ai-questions.html',
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-4);
      overflow-wrap: anywhere;
    }

    .required {
      color: var(--qx-danger);
    }

    textarea.qx-input {
      min-height: 0;
    }
  `,
})
export class AiQuestionsComponent {
  readonly questions = input.required<readonly ClarifyQuestion[]>();
  readonly answers = model.required<ClarifyAnswers>();

  /**
   * Builds a new object, since a signal does not notify when it gets the same reference back. A
   * cleared choice arrives as null and is stored as an empty text.
   */
  protected setAnswer(id: string, answer: string | null): void {
    this.answers.update((answers) => ({ ...answers, [id]: answer ?? '' }));
  }

  /**
   * A question without options gives an empty list.
   */
  protected optionsOf({ options = [] }: ClarifyQuestion): SelectOption<string>[] {
    return options.map((option) => ({ value: option, label: option }));
  }
}
