import { Injectable, computed, signal } from '@angular/core';

import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';

import type { Change, RecordEditing } from '../../../services/editing/record-editing';

export type { Change };

/** The list that holds a step, and its position there. */
export interface StepPlace {
  readonly step: WorkflowStep;
  readonly list: readonly WorkflowStep[];
  readonly index: number;
  /** The steps around it, outermost first: none for a step of the workflow's own list. */
  readonly containers: readonly WorkflowStep[];
}

/** The workflow that a canvas edits, step by step. */
@Injectable()
export class WorkflowEditing {
  private readonly record = signal<RecordEditing<WorkflowDefinition> | null>(null);

  readonly workflow = computed(() => this.record()?.value() ?? null);
  /** Every step at any depth, in document order. */
  readonly places = computed(() => placesOf(this.workflow()?.steps ?? []));
  readonly canUndo = computed(() => this.record()?.canUndo() ?? false);
  readonly canRedo = computed(() => this.record()?.canRedo() ?? false);

  /** Edits what the screen edits: there is one workflow, and one way back. */
  connect(record: RecordEditing<WorkflowDefinition>): void {
    this.record.set(record);
  }

  /** Answers whether anything changed. A change that refuses to change records nothing. */
  edit(change: Change<WorkflowDefinition>): boolean {
    return this.record()?.edit(change) ?? false;
  }

  /** Changes nothing when the step is gone. */
  editStep(id: string, change: Change<WorkflowStep>): boolean {
    return this.edit((workflow) => {
      const step = findStep(workflow.steps, id);
      if (step) change(step);
    });
  }

  undo(): boolean {
    return this.record()?.undo() ?? false;
  }

  redo(): boolean {
    return this.record()?.redo() ?? false;
  }
}

/** In a draft too: what it answers can be written into. */
export function findStep(steps: WorkflowStep[], id: string): WorkflowStep | undefined {
  return findList(steps, id)?.find((step) => step.id === id);
}

/** The list at any depth that holds the step. */
export function findList(steps: WorkflowStep[], id: string): WorkflowStep[] | undefined {
  if (steps.some((step) => step.id === id)) return steps;
  for (const step of steps) {
    for (const inner of [...(step.branches ?? []).map((lane) => lane.steps), step.loopBody ?? []]) {
      const found = findList(inner, id);
      if (found) return found;
    }
  }
  return undefined;
}

function placesOf(steps: readonly WorkflowStep[]): ReadonlyMap<string, StepPlace> {
  const places = new Map<string, StepPlace>();
  const collect = (list: readonly WorkflowStep[], containers: readonly WorkflowStep[]) => {
    for (const [index, step] of list.entries()) {
      places.set(step.id, { step, list, index, containers });
      if (!step.branches && !step.loopBody) continue;
      const inside = [...containers, step];
      for (const lane of step.branches ?? []) collect(lane.steps, inside);
      collect(step.loopBody ?? [], inside);
    }
  };
  collect(steps, []);
  return places;
}
