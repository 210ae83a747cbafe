import { Component, computed, input, output } from '@angular/core';

import type { TaskStepRecord } from '#shared/records/task';
import type { StepStatus } from '#shared/task-status';

import { IconComponent } from '../../icon/icon';
import { type StepText, latestLog, stepTexts } from './step-texts';
import { durationText, percentOf, stepTime } from './step-times';

/** How each way to end looks. */
const ENDS: Partial<Record<StepStatus, { readonly tone: string; readonly tag: string }>> = {
  SUCCEEDED: { tone: 'success', tag: 'done' },
  FAILED: { tone: 'error', tag: 'error' },
  SKIPPED: { tone: 'verification', tag: 'skip' },
  CANCELLED: { tone: 'warning', tag: 'stop' },
};

export const hasEnded = ({ status }: TaskStepRecord): boolean => ENDS[status] !== undefined;

/** A step that is over: how it went, and on request all that it left behind. */
@Component({
  selector: 'qx-past-step',
  imports: [IconComponent],
  host: { '[class]': 'end().tone' },
  templateUrl: './past-step.html',
  styleUrl: './past-step.css',
})
export class PastStepComponent {
  readonly step = input.required<TaskStepRecord>();
  /** How long all steps took together, in milliseconds. */
  readonly total = input.required<number>();
  readonly expanded = input(false);
  /** The key of the text that was copied last. */
  readonly copiedKey = input<string>();
  readonly toggled = output();
  readonly copy = output<{ readonly key: string; readonly text: string }>();

  protected readonly end = computed(() => ENDS[this.step().status] ?? { tone: '', tag: '' });
  protected readonly time = computed(() => stepTime(this.step()));
  protected readonly duration = computed(() => durationText(this.step()));
  protected readonly percent = computed(() => percentOf(this.step(), this.total()));
  protected readonly texts = computed(() => (this.expanded() ? stepTexts(this.step()) : []));
  protected readonly isOpen = computed(() => this.texts().length > 0);
  protected readonly latestLog = computed(() => latestLog(this.step()));

  protected keyOf({ id }: StepText): string {
    return `${this.step().id}-${id}`;
  }
}
