/**
 * Carries out what the user does with whole steps: insert, duplicate, delete, move, drop, switch
 * on or off, open and close. Changes to the workflow go through WorkflowEditing, while CanvasView
 * holds which card is open, tried or focused. Actions that make or drop a step end in editAndOpen,
 * which opens and focuses the result. The can... methods answer beforehand whether a move is
 * allowed, with the same target positions that the moves then use.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    // Called with two arguments, as below, c is 2 and r starts as the class itself; a decorator
    // may return a replacement for it.
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { addStep, canPlaceStepAt, deleteStep, duplicateStep, moveStep, } from '../editing/step-lifecycle';
import { whereIs } from '../editing/step-lists';
import { WorkflowEditing } from '../editing/workflow-editing';
import { StepPickerDialogComponent } from '../step-catalog/step-picker-dialog';
import { CanvasView } from './canvas-view';
import { insertionPoint } from './insertion-point';
/** What the user does with whole steps: on the cards, on the edges and by key. */
let StepActions = class StepActions {
    editing = inject(WorkflowEditing);
    view = inject(CanvasView);
    dialog = inject(Dialog);
    isPicking = false;
    async insertOn(edge) {
        const workflow = this.editing.workflow();
        const point = workflow && insertionPoint(workflow, edge);
        // The name of the step that the edge leads to. An edge to the end card finds none, and the
        // picker then says "to append".
        const next = this.editing.places().get(edge.targetId)?.step.name;
        if (point)
            await this.openPicker(point.position, point.address, next);
    }
    /** Asks for a type and adds a step of it. A second question at the same time is dropped. */
    async openPicker(position, address, before) {
        if (this.isPicking)
            return;
        // Set before the first await, so that a second call already sees it. The finally below
        // releases it even if the dialog fails; otherwise no picker would open again.
        this.isPicking = true;
        try {
            const data = {
                context: before ? `to insert before “${before}”` : 'to append',
            };
            const picker = this.dialog.open(StepPickerDialogComponent, {
                data,
                ariaLabel: 'Add a step',
                disableClose: false,
                autoFocus: 'first-tabbable',
                restoreFocus: true,
            });
            // Closing without a choice may complete the stream with no value. The default turns
            // that into undefined instead of a rejection.
            const type = await firstValueFrom(picker.closed, { defaultValue: undefined });
            if (type)
                this.editAndOpen((workflow) => addStep(workflow, type, position, address));
        }
        finally {
            this.isPicking = false;
        }
    }
    duplicateStep(id) {
        // The bare name is the imported function, not this method; the same holds for deleteStep
        // and moveStep.
        this.editAndOpen((workflow) => duplicateStep(workflow, id));
    }
    deleteStep(id) {
        this.editing.edit((workflow) => deleteStep(workflow, id));
        // The view keeps ids, not steps, so an id that has just been deleted must be cleared from
        // it.
        if (this.view.expandedId() === id)
            this.view.expandedId.set(null);
        if (this.view.activeDryRunId() === id)
            this.view.activeDryRunId.set(null);
    }
    toggleEnabled({ id }) {
        this.editing.editStep(id, (step) => (step.enabled = !step.enabled));
    }
    /** One place up or down among its neighbours. */
    moveStep(id, delta) {
        this.editing.edit((workflow) => {
            const place = whereIs(workflow, id);
            // Positions count the gaps of the list as it stands: from index 2, down gives 4,
            // behind the neighbour at 3, and up gives 1.
            if (place)
                moveStep(workflow, id, place.address, goal(place.index, delta));
        });
    }
    canMove(id, delta) {
        const workflow = this.editing.workflow();
        const place = this.editing.places().get(id);
        const address = workflow && whereIs(workflow, id)?.address;
        // At either end there is no neighbour: index 0 with -1 reads list[-1], which is undefined,
        // so the answer is no.
        if (!place || !address || !place.list[place.index + delta])
            return false;
        return canPlaceStepAt(workflow, id, address, goal(place.index, delta));
    }
    /** Puts a step before or after another one. */
    dropStep(id, targetId, isAfter) {
        if (!this.canDrop(id, targetId, isAfter))
            return;
        this.editAndOpen((workflow) => {
            // Looked up again in the workflow that is being edited, so that address and index fit
            // the list that changes.
            const target = whereIs(workflow, targetId);
            if (target)
                moveStep(workflow, id, target.address, target.index + Number(isAfter));
            // Answers the moved step's id, which editAndOpen needs in order to open it.
            return id;
        });
    }
    /** Only steps of one list change places, and none comes before what it depends on. */
    canDrop(id, targetId, isAfter) {
        const workflow = this.editing.workflow();
        const target = workflow && whereIs(workflow, targetId);
        if (!target || id === targetId)
            return false;
        return canPlaceStepAt(workflow, id, target.address, target.index + Number(isAfter));
    }
    toggleEdit(id) {
        // There is one expandedId, so opening a card closes the one open before. The try-out has
        // its own id and can be open as well.
        this.view.expandedId.update((open) => (open === id ? null : id));
    }
    toggleDryRun(id) {
        this.view.activeDryRunId.update((open) => (open === id ? null : id));
    }
    /** Opens the step that the edit answers, which it made or moved. */
    editAndOpen(edit) {
        let id;
        // edit reports whether anything changed, so the new id comes out through the outer
        // variable. It has to be set by the time edit returns.
        const isChanged = this.editing.edit((workflow) => void (id = edit(workflow)));
        if (!isChanged || !id)
            return;
        this.view.expandedId.set(id);
        // The card with this id sees the change in its effect and takes the browser focus.
        this.view.focusedId.set(id);
    }
};
// Injectable without options registers no provider, so StepActions has to be listed in the
// providers of a component, route or injector.
StepActions = __decorate([
    Injectable()
], StepActions);
export { StepActions };
/** Where a step goes that changes places with a neighbour: before the one that is there now. */
const goal = (index, delta) => (delta === 1 ? index + 2 : index - 1);
