/*
 * Lists the steps it is given in a timeline and shows the inspector below for the one that is
 * open. The timeline reports a click by id, toggle stores that id, and the open step is looked up
 * again from it, so both children follow one signal.
 */
import { Component, computed, input, signal } from '@angular/core';

import type { Task, TaskStepRecord } from '#shared/records/task';

import { WorkflowStepTimelineComponent } from '../../../kit/activity/timeline/step-timeline';
import { isLive } from '../../../services/task-list';
import { StepInspectorComponent } from './step-inspector';

/** The steps of the latest attempt, and a closer look at one of them. */
@Component({
  selector: 'qx-task-steps',
  imports: [StepInspectorComponent, WorkflowStepTimelineComponent],
  template: `
    <h2>Workflow Steps</h2>
    @if (steps().length > 0) {
      <qx-workflow-step-timeline
        [steps]="steps()"
        [running]="isActive()"
        [expandedId]="expanded()"
        (stepToggle)="toggle($event)"
      />
      @if (selectedStep(); as step) {
        <qx-step-inspector [step]="step" />
      }
    } @else {
      <p class="qx-hint">No steps recorded yet.</p>
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-4);
    }

    h2 {
      font-size: var(--qx-type-title);
    }
  `,
})
export class TaskStepsComponent {
  readonly task = input.required<Task>();
  readonly steps = input.required<readonly TaskStepRecord[]>();

  /** The id of the open step. */
  protected readonly expanded = signal<string | null>(null);
  protected readonly isActive = computed(() => isLive(this.task()));
  /**
   * Looked up by id in the current list, so the inspector gets the newest record of the step. When
   * a new attempt brings other ids, nothing is found and the inspector goes away.
   */
  protected readonly selectedStep = computed(() =>
    this.steps().find(({ id }) => id === this.expanded()),
  );

  /**
   * The id that is open already closes; another one takes its place, so at most one step is open.
   */
  protected toggle(id: string): void {
    this.expanded.update((open) => (open === id ? null : id));
  }
}
