/*
 * Lets the user pick a checkpoint and see the variables, inputs and outputs of that step.
 * Everything derives from two signals, the given steps and the selected id: they lead to the
 * selected record, and its JSON texts are parsed from there.
 */
import { JsonPipe } from '@angular/common';
import { Component, computed, input, signal } from '@angular/core';

import type { TaskStepRecord } from '#shared/records/task';

import { attemptOf } from '../../../kit/activity/latest-attempt';
import { StatusBadgeComponent } from '../../../kit/badge/status-badge';
import { statusText } from '../../../kit/badge/status-text';
import { MomentPipe } from '../../../kit/time/moment';
import { checkpoints, readObject, readSnapshot } from './run-attempts';

/** The variables of a run after each of its steps. */
@Component({
  selector: 'qx-time-travel',
  imports: [MomentPipe, JsonPipe, StatusBadgeComponent],
  templateUrl: './time-travel.html',
  styleUrl: './time-travel.css',
})
export class TimeTravelComponent {
  /** Of all attempts. */
  readonly steps = input.required<readonly TaskStepRecord[]>();

  /**
   * Keeps the id and not the record, so the choice survives when the steps are read again as new
   * objects.
   */
  private readonly selectedId = signal<string | undefined>(undefined);
  protected readonly checkpoints = computed(() => checkpoints(this.steps()));
  /**
   * Without a choice, or when the chosen step is no longer a checkpoint, the first one is taken,
   * which belongs to the newest attempt that has any. With no checkpoints this is `undefined`, and
   * the values below read as empty objects.
   */
  protected readonly selected = computed(
    () => this.checkpoints().find(({ id }) => id === this.selectedId()) ?? this.checkpoints()[0],
  );
  protected readonly input = computed(() => readObject(this.selected()?.stepInputs ?? null));
  protected readonly output = computed(() => readObject(this.selected()?.stepOutputs ?? null));
  protected readonly snapshot = computed(() =>
    readSnapshot(this.selected()?.stateSnapshot ?? null),
  );

  protected readonly statusText = statusText;
  protected readonly attemptOf = attemptOf;
  /**
   * Counts top-level keys only: `{a: 1, b: {c: 2}}` gives 2.
   */
  protected readonly keysOf = (value: object): number => Object.keys(value).length;

  protected select({ id }: TaskStepRecord): void {
    this.selectedId.set(id);
  }
}
