/*
 * Shows the question form, the examples and the working panel side by side with fixed data,
 * without calling a model. The answers are bound both ways to a local signal, so the form can be
 * filled in. The panel covers its nearest positioned ancestor, which is why its wrapper has a
 * relative position and a height of its own.
 */
import { Component, signal } from '@angular/core';

import type { ClarifyQuestion } from '#shared/workflow/drafting/clarify-questions';

import { AiExamplesComponent } from './ai-examples';
import type { ClarifyAnswers } from './ai-generation';
import { AiQuestionsComponent } from './ai-questions';
import { AiWorkingComponent } from './ai-working';

/** What the AI dialogs are made of, for the page that shows the kit. */
@Component({
  selector: 'qx-ai-questions-section',
  imports: [AiExamplesComponent, AiQuestionsComponent, AiWorkingComponent],
  template: `
    <qx-ai-questions [questions]="questions" [(answers)]="answers" />
    <div>
      <qx-ai-examples
        [examples]="['Add a summary', 'Notify the team once the report is written']"
      />
      <div class="working">
        <qx-ai-working headline="Generating your workflow…" detail="Step 3 of 5" [percent]="60" />
      </div>
    </div>
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(17rem, 100%), 1fr));
      gap: var(--qx-space-6);
    }

    .working {
      position: relative;
      height: 12rem;
    }
  `,
})
export class AiQuestionsSectionComponent {
  /**
   * Starts empty, so each question is first shown unanswered.
   */
  protected readonly answers = signal<ClarifyAnswers>({});
  /**
   * One question of each kind used here: text, textarea and select. Between them they also show a
   * placeholder, a hint, and an optional question beside required ones.
   */
  protected readonly questions: readonly ClarifyQuestion[] = [
    {
      id: 'who',
      label: 'Who reads it?',
      placeholder: 'The sales team',
      required: true,
      kind: 'text',
    },
    {
      id: 'about',
      label: 'What must be in it?',
      hint: 'One thing on each line.',
      required: false,
      kind: 'textarea',
    },
    {
      id: 'length',
      label: 'How long may it be?',
      required: true,
      kind: 'select',
      options: ['A line', 'A page'],
    },
  ];
}
