import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject } from '@angular/core';

import type { StepType } from '#shared/step-types';
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';

import { openDialog } from '../../../kit/dialog/open-dialog';
import {
  addStep,
  canPlaceStepAt,
  deleteStep,
  duplicateStep,
  moveStep,
} from '../editing/step-lifecycle';
import { type StepListAddress, whereIs } from '../editing/step-lists';
import { WorkflowEditing } from '../editing/workflow-editing';
import { StepPickerDialogComponent, type StepPickerData } from '../step-catalog/step-picker-dialog';
import { CanvasView } from './canvas-view';
import { insertionPoint } from './insertion-point';
import type { LayoutEdge } from './layout';

/** What the user does with whole steps: on the cards, on the edges and by key. */
@Injectable()
export class StepActions {
  private readonly editing = inject(WorkflowEditing);
  private readonly view = inject(CanvasView);
  private readonly dialog = inject(Dialog);
  private isPicking = false;

  async insertOn(edge: LayoutEdge): Promise<void> {
    const workflow = this.editing.workflow();
    const point = workflow && insertionPoint(workflow, edge);
    const next = this.editing.places().get(edge.targetId)?.step.name;
    if (point) await this.openPicker(point.position, point.address, next);
  }

  /** Asks for a type and adds a step of it. A second question at the same time is dropped. */
  async openPicker(position: number, address: StepListAddress, before?: string): Promise<void> {
    if (this.isPicking) return;
    this.isPicking = true;
    try {
      const data: StepPickerData = {
        context: before ? `to insert before “${before}”` : 'to append',
      };
      const type = await openDialog<StepType>(this.dialog, StepPickerDialogComponent, {
        data,
        ariaLabel: 'Add a step',
        disableClose: false,
        autoFocus: 'first-tabbable',
      });
      if (type) this.editAndOpen((workflow) => addStep(workflow, type, position, address));
    } finally {
      this.isPicking = false;
    }
  }

  duplicateStep(id: string): void {
    this.editAndOpen((workflow) => duplicateStep(workflow, id));
  }

  deleteStep(id: string): void {
    this.editing.edit((workflow) => deleteStep(workflow, id));
    if (this.view.expandedId() === id) this.view.expandedId.set(null);
    if (this.view.activeDryRunId() === id) this.view.activeDryRunId.set(null);
    this.view.sparesOpen = true;
  }

  toggleEnabled({ id }: WorkflowStep): void {
    this.editing.editStep(id, (step) => (step.enabled = !step.enabled));
  }

  /** One place up or down among its neighbours. */
  moveStep(id: string, delta: -1 | 1): void {
    this.editing.edit((workflow) => {
      const place = whereIs(workflow, id);
      if (place) moveStep(workflow, id, place.address, goal(place.index, delta));
    });
  }

  canMove(id: string, delta: -1 | 1): boolean {
    const workflow = this.editing.workflow();
    const place = this.editing.places().get(id);
    const address = workflow && whereIs(workflow, id)?.address;
    if (!place || !address || !place.list[place.index + delta]) return false;
    return canPlaceStepAt(workflow, id, address, goal(place.index, delta));
  }

  /** Puts a step before or after another one. */
  dropStep(id: string, targetId: string, isAfter: boolean): void {
    if (!this.canDrop(id, targetId, isAfter)) return;
    this.editAndOpen((workflow) => {
      const target = whereIs(workflow, targetId);
      if (target) moveStep(workflow, id, target.address, target.index + Number(isAfter));
      return id;
    });
  }

  /** Only steps of one list change places, and none comes before what it depends on. */
  canDrop(id: string, targetId: string, isAfter: boolean): boolean {
    const workflow = this.editing.workflow();
    const target = workflow && whereIs(workflow, targetId);
    if (!target || id === targetId) return false;
    return canPlaceStepAt(workflow, id, target.address, target.index + Number(isAfter));
  }

  toggleEdit(id: string): void {
    this.view.expandedId.update((open) => (open === id ? null : id));
  }

  toggleDryRun(id: string): void {
    this.view.activeDryRunId.update((open) => (open === id ? null : id));
  }

  /** Opens the step that the edit answers, which it made or moved. */
  private editAndOpen(edit: (workflow: WorkflowDefinition) => string | undefined): void {
    let id: string | undefined;
    const isChanged = this.editing.edit((workflow) => void (id = edit(workflow)));
    if (!isChanged || !id) return;
    this.view.expandedId.set(id);
    this.view.focusedId.set(id);
  }
}

/** Where a step goes that changes places with a neighbour: before the one that is there now. */
const goal = (index: number, delta: -1 | 1) => (delta === 1 ? index + 2 : index - 1);
