/*
 * Draws the three steps as numbered buttons and moves the user between them by setting
 * `OpenApp.place`. Which steps are done or open is computed from the checks in `AppSaving`, so an
 * edit that makes an earlier step invalid closes the later ones again. The current step keeps its
 * number even when done; other done steps show a check mark.
 */
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { AppSaving } from '../app-saving';
import { OpenApp } from '../open-app';

/** The way to a new app: where the user is on it, and what is done. */
@Component({
  selector: 'qx-wizard-steps',
  imports: [IconComponent],
  template: `
    <ol>
      @for (step of steps(); track step.place) {
        <li>
          <button
            type="button"
            [class.is-done]="step.isDone"
            [disabled]="!step.isOpen"
            [attr.aria-current]="open.place() === step.place ? 'step' : null"
            (click)="open.place.set(step.place)"
          >
            <span class="number">
              @if (step.isDone && open.place() !== step.place) {
                <qx-icon name="check" [size]="12" />
              } @else {
                {{ $index + 1 }}
              }
            </span>
            {{ step.label }}
          </button>
        </li>
      }
    </ol>
  `,
  styleUrl: './wizard-steps.css',
})
export class WizardStepsComponent {
  protected readonly open = inject(OpenApp);
  private readonly saving = inject(AppSaving);

  /**
   * With a valid general part and an invalid form, General is done, Form Builder is open but not
   * done, and Review stays disabled. General is open regardless, so there is a way back.
   */
  protected readonly steps = computed(() => {
    const isGeneralValid = this.saving.isGeneralValid();
    const isFormValid = this.saving.isFormValid();
    return [
      { place: 'general' as const, label: 'General', isDone: isGeneralValid, isOpen: true },
      {
        place: 'form' as const,
        label: 'Form Builder',
        isDone: isFormValid,
        isOpen: isGeneralValid,
      },
      {
        place: 'review' as const,
        label: 'Review & Create',
        isDone: this.saving.canSave(),
        isOpen: isGeneralValid && isFormValid,
      },
    ];
  });
}
