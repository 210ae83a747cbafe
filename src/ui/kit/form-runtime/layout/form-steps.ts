/*
 * Draws the session's steps as a numbered list of buttons and marks those before the current one
 * as done. The session owns the position; a click only asks it to move, and a refusal is passed on
 * to the parent as a mistake.
 */
import { Component, inject, output } from '@angular/core';

import type { FormValidationError } from '#shared/forms/evaluation/validate-values';

import { IconComponent } from '../../icon/icon';
import { FormSession } from '../form-session';

/** The steps of a form: where the user is, what is done, what comes. */
@Component({
  selector: 'qx-form-steps',
  imports: [IconComponent],
  template: `
    <ol>
      @for (step of session.steps(); track step.id) {
        @let isDone = $index < session.step();
        <li>
          <button
            type="button"
            [class.done]="isDone"
            [class.active]="$index === session.step()"
            [title]="step.title"
            [attr.aria-current]="$index === session.step() ? 'step' : null"
            (click)="go($index)"
          >
            <span class="mark">
              @if (isDone) {
                <qx-icon name="check" [size]="13" />
              } @else {
                {{ $index + 1 }}
              }
            </span>
            <span class="text">
              <strong>{{ step.title || 'Step ' + ($index + 1) }}</strong>
              @if (step.description) {
                <span class="qx-hint">{{ step.description }}</span>
              }
            </span>
          </button>
        </li>
      }
    </ol>
  `,
  styleUrl: './form-steps.css',
})
export class FormStepsComponent {
  protected readonly session = inject(FormSession);
  /** What keeps the user from the step. */
  readonly mistake = output<FormValidationError>();

  /**
   * Going back is never checked, going forward checks each step on the way. From the first step, a
   * click on the third may get as far as the second: if that one has a mistake, the session stays
   * there and the mistake is emitted.
   */
  protected go(step: number): void {
    const mistake = this.session.goStep(step);
    if (mistake) this.mistake.emit(mistake);
  }
}
