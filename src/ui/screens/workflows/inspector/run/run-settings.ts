/*
 * Shows the less used settings of one step behind a toggle, and turns what is typed into changes
 * for the parent to apply. Input text runs through wholeNumber where a number is wanted, and the
 * result leaves as a `Change<WorkflowStep>`, a function that alters the step it receives. The step
 * type decides what is drawn: a team gets no retries or timeout, and some types get an extra
 * sentence about what an empty retry field means. The open state belongs to OpenParts, which is
 * asked by step id.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';

import { IconComponent } from '../../../../kit/icon/icon';
import type { Change } from '../../editing/workflow-editing';
import { stepMeta } from '../../step-catalog/step-catalog';
import { KeptTextDirective } from '../../step-editors/kept-text';
import { OpenParts } from '../open-parts';

/**
 * The template reads these bounds through `limits`, and wholeNumber enforces them on the typed
 * text, so a new bound needs changing only here.
 */
const RETRIES = { least: 0, most: 20 };
/**
 * The upper bound is 24 hours, as 24 × 3,600 = 86,400.
 */
const SECONDS = { least: 1, most: 86_400 };

/** Edits how a step runs: how often, how long, and what becomes of the run when it fails. */
@Component({
  selector: 'qx-run-settings',
  imports: [IconComponent, KeptTextDirective],
  template: `
    <button type="button" class="toggle" [attr.aria-expanded]="isOpen()" (click)="toggle()">
      <qx-icon name="chevron-right" [size]="14" />
      <span>Advanced run settings</span>
      <small>{{ hint() }}</small>
    </button>
    @if (isOpen()) {
      @if (!isTeam()) {
        <div class="limits">
          <label class="qx-field">
            <span class="qx-label">Retry failed step</span>
            <input
              #retries
              class="qx-input"
              type="number"
              inputmode="numeric"
              [min]="limits.retries.least"
              [max]="limits.retries.most"
              [qxKeptText]="numberText(step().retryCount)"
              (input)="setRetryCount(retries.value)"
            />
            <span class="qx-hint"
              >Extra attempts after the first failure. Leave at 0 for actions that could be
              duplicated.
              @if (step().type === 'HTTP_REQUEST') {
                Left empty, requests other than GET are sent once.
              } @else if (isCautious()) {
                Left empty, nothing is sent or changed twice.
              }
            </span>
          </label>
          <label class="qx-field">
            <span class="qx-label">Stop after (seconds)</span>
            <input
              #seconds
              class="qx-input"
              type="number"
              inputmode="numeric"
              [min]="limits.seconds.least"
              [max]="limits.seconds.most"
              [qxKeptText]="numberText(step().timeoutSeconds)"
              (input)="setTimeoutSeconds(seconds.value)"
            />
            <span class="qx-hint">Maximum time allowed for this step.</span>
          </label>
        </div>
      }
      <label class="qx-field">
        <span class="qx-label">Internal note</span>
        <input
          #note
          class="qx-input"
          [value]="step().description"
          (input)="setDescription(note.value)"
        />
      </label>
      <label class="qx-choice">
        <input
          type="checkbox"
          [checked]="step().continueOnFailure"
          (change)="toggleContinueOnFailure()"
        />
        Continue eligible steps if this step fails
      </label>
    }
  `,
  styleUrl: './run-settings.css',
})
export class RunSettingsComponent {
  private readonly open = inject(OpenParts);

  readonly step = input.required<WorkflowStep>();
  /**
   * Carries a function, not a finished step, so the receiver can run it on the version of the step
   * that it holds.
   */
  readonly changed = output<Change<WorkflowStep>>();

  protected readonly limits = { retries: RETRIES, seconds: SECONDS };
  protected readonly isOpen = computed(() => this.open.advancedStepIds().includes(this.step().id));
  /**
   * Decides both on the number fields and on the hint, which have to agree about what unfolding
   * will reveal.
   */
  protected readonly isTeam = computed(() => this.step().type === 'SWARM_ORCHESTRATION');
  /**
   * Compares with null strictly: a type whose catalog entry leaves retryCount undefined does not
   * count as cautious. The template asks for HTTP_REQUEST first, so that type gets its own
   * sentence whatever this says.
   */
  protected readonly isCautious = computed(() => stepMeta(this.step().type).retryCount === null);
  protected readonly hint = computed(() =>
    this.isTeam()
      ? 'description and failure behaviour'
      : 'retries, timeout, description and failure behaviour',
  );
  /**
   * Uses ?? and not ||, so that zero retries show as "0" and stay distinct from an empty field,
   * which means that no number is set.
   */
  protected readonly numberText = (value?: number) => String(value ?? '');

  protected toggle(): void {
    this.open.toggleAdvanced(this.step().id);
  }

  /** Without a number, that of the workflow counts. */
  protected setRetryCount(text: string): void {
    const count = wholeNumber(text, RETRIES);
    // The count may be 0, which is falsy, hence the comparison with undefined.
    if (count !== undefined) this.changed.emit((step) => (step.retryCount = count));
    else if (!text) this.changed.emit((step) => delete step.retryCount);
  }

  protected setTimeoutSeconds(text: string): void {
    const seconds = wholeNumber(text, SECONDS);
    // Text without a number is ignored, so clearing the field to type a new one does not touch the
    // saved timeout.
    if (seconds !== undefined) this.changed.emit((step) => (step.timeoutSeconds = seconds));
  }

  protected setDescription(text: string): void {
    this.changed.emit((step) => (step.description = text));
  }

  protected toggleContinueOnFailure(): void {
    this.changed.emit((step) => (step.continueOnFailure = !step.continueOnFailure));
  }
}

/** The nearest number that is allowed. */
function wholeNumber(text: string, { least, most }: typeof RETRIES): number | undefined {
  // Number('') is 0, so blank text is sorted out first. Rounding comes before the bounds: "0.4"
  // seconds becomes 0 and is then raised to 1, while "90000" comes down to 86,400.
  const number = text.trim() ? Math.round(Number(text)) : NaN;
  return Number.isNaN(number) ? undefined : Math.min(Math.max(number, least), most);
}
