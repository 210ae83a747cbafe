import { Injectable, computed, signal, type WritableSignal } from '@angular/core';
import { enablePatches, produceWithPatches } from 'immer';

import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';

import { EditHistory } from './edit-history';

enablePatches();

/**
 * What an editor wants changed: it writes into the copy that it is given. Editors hand these on
 * (`changed = output<Change<WorkflowStep>>()`); nothing ever writes into what a signal holds.
 */
export type Change<T> = (draft: T) => void;

/** The list that holds a step, and its position there. */
export interface StepPlace {
  readonly step: WorkflowStep;
  readonly list: readonly WorkflowStep[];
  readonly index: number;
  /** The steps around it, outermost first: none for a step of the workflow's own list. */
  readonly containers: readonly WorkflowStep[];
}

/**
 * The workflow that a canvas edits. Every edit makes a new definition that shares all unchanged
 * steps with the old one: only what changed is drawn again, and an undo is one assignment.
 */
@Injectable()
export class WorkflowEditing {
  private readonly source = signal<WritableSignal<WorkflowDefinition> | null>(null);
  private readonly history = new EditHistory();

  readonly workflow = computed(() => this.source()?.() ?? null);
  /** Every step at any depth, in document order. */
  readonly places = computed(() => placesOf(this.workflow()?.steps ?? []));
  readonly canUndo = this.history.canUndo;
  readonly canRedo = this.history.canRedo;

  /** Edits what the signal holds. The signal stays the one place where the definition lives. */
  connect(workflow: WritableSignal<WorkflowDefinition>): void {
    this.source.set(workflow);
    this.history.clear();
  }

  /** Another workflow arrived in the same signal. */
  forgetHistory(): void {
    this.history.clear();
  }

  /** Answers whether anything changed. A change that refuses to change records nothing. */
  edit(change: Change<WorkflowDefinition>): boolean {
    const source = this.source();
    if (!source) return false;
    const before = source();
    const [after, patches] = produceWithPatches(before, (draft) => void change(draft));
    if (after === before) return false;
    this.history.record(before, patches);
    source.set(after);
    return true;
  }

  /** Changes nothing when the step is gone. */
  editStep(id: string, change: Change<WorkflowStep>): boolean {
    return this.edit((workflow) => {
      const step = findStep(workflow.steps, id);
      if (step) change(step);
    });
  }

  undo(): boolean {
    return this.show(this.history.undo(this.workflow()));
  }

  redo(): boolean {
    return this.show(this.history.redo(this.workflow()));
  }

  private show(workflow: WorkflowDefinition | undefined): boolean {
    if (!workflow) return false;
    this.source()?.set(workflow);
    return true;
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
