/**
 * Shows one step of the workflow as a focusable, draggable card. It gets only a layout node and
 * looks up the live step by the node's id, so edits show without a new layout. Which card is open
 * or focused lives in the shared CanvasView, and the computed values compare its ids with the
 * card's own. Focus runs both ways: an effect moves the browser focus to the card that the view
 * names, and the focus handlers write back where the user went.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    // Reflect.decorate is used only where a metadata library has added it; otherwise the loop
    // applies the decorators from last to first.
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, ElementRef, computed, effect, inject, input, signal } from '@angular/core';
import { IconComponent } from '../../../kit/icon/icon';
import { ProviderStore } from '../../../services/provider-store';
import { WorkflowAgents } from '../agents/workflow-agents';
import { StepDryRunComponent } from '../dry-run/step-dry-run';
import { isControlType } from '../editing/step-lifecycle';
import { WorkflowEditing } from '../editing/workflow-editing';
import { stepMeta } from '../step-catalog/step-catalog';
import { contractFor, nodeContractTitle } from '../variables/step-contract';
import { StepInspectorComponent } from '../inspector/step-inspector';
import { CanvasView } from './canvas-view';
import { boxOf } from './edge-drawing';
import { StepActions } from './step-actions';
import { StepDrag } from './step-drag';
import { StepToolbarComponent } from './step-toolbar';
/** A step on the canvas, with its inspector and its test panel while they are open. */
let StepCardComponent = class StepCardComponent {
    editing = inject(WorkflowEditing);
    view = inject(CanvasView);
    agents = inject(WorkflowAgents);
    areAgentsKnown = inject(ProviderStore).loaded;
    actions = inject(StepActions);
    drag = inject(StepDrag);
    /**
     * The host element itself. The handlers compare event targets with it to tell the card from
     * the fields inside it.
     */
    element = inject(ElementRef).nativeElement;
    /**
     * A required input throws when read before it is set, so the constructor reads it only inside
     * callbacks.
     */
    node = input.required();
    /** The host's check found something wrong with the step. */
    invalid = input(false);
    /** Always the step as it is now: the layout outlives edits. Gone for a moment after a deletion. */
    step = computed(() => this.editing.places().get(this.node().id)?.step);
    /**
     * Pads to two digits: 7 becomes "07", 12 stays "12", and a missing step gives "00".
     */
    number = computed(() => String(this.step()?.order ?? 0).padStart(2, '0'));
    isEditing = computed(() => this.view.expandedId() === this.node().id);
    isTried = computed(() => this.view.activeDryRunId() === this.node().id);
    /**
     * An open card is not draggable: the host binding then yields null, which removes the
     * attribute.
     */
    isOpen = computed(() => this.isEditing() || this.isTried());
    /**
     * Falls back to a plain step type while the step is gone.
     */
    isControl = computed(() => isControlType(this.step()?.type ?? 'LOG_OUTPUT'));
    /** The toolbar is there for the card that the user is at. */
    isNear = signal(false);
    hasToolbar = computed(() => this.isNear() || this.isOpen() || this.view.focusedId() === this.node().id);
    /**
     * Undefined unless the drag is over this card, so neither of the two drop classes is set on
     * the others.
     */
    dropSide = computed(() => {
        if (this.drag.dragOverStepId() !== this.node().id)
            return undefined;
        return this.drag.isAfter() ? 'after' : 'before';
    });
    /**
     * Templates reach only members of the component, hence these fields for imported functions.
     */
    meta = stepMeta;
    contractFor = contractFor;
    contractTitle = nodeContractTitle;
    /**
     * Gives no status until the providers have loaded, since a verdict on an agent would be
     * premature.
     */
    agentStatus = (step) => this.areAgentsKnown() ? this.agents.agentAssignmentStatus(step) : undefined;
    agentHint = (step) => this.agents.agentHint(step);
    constructor() {
        // Listened to here: in the template, each of these many events would check the card for changes.
        this.element.addEventListener('dragover', (event) => this.drag.over(event, this.node().id, this.element));
        effect(() => {
            const isWanted = this.view.focusedId() === this.node().id;
            // Focus that is already inside stays where it is; otherwise a field in the open
            // inspector would lose it to the card.
            if (isWanted && !this.element.contains(document.activeElement))
                this.focus();
        });
    }
    focus() {
        // The browser would scroll its containers to the card by itself; bringing it into view is
        // left to reveal.
        this.element.focus({ preventScroll: true });
    }
    onFocus({ target }) {
        // focusin bubbles, so a field inside also makes this the focused card. Only focus on the
        // card itself goes on below.
        this.view.focusedId.set(this.node().id);
        if (target !== this.element)
            return;
        // The browser matches :focus-visible mainly for keyboard focus, so a press does not move
        // the canvas under the pointer.
        if (this.element.matches(':focus-visible'))
            return this.view.reveal(boxOf(this.node()));
        // A press gives the keys to the canvas. Later: a browser drags nothing that loses the focus now.
        setTimeout(() => {
            // The focus may have moved on in the meantime, and then it must not be taken away.
            if (document.activeElement !== this.element)
                return;
            // This also fires focusout on the card, so onBlur clears focusedId and the effect does
            // not pull the focus back.
            this.element.closest('.viewport')?.focus({ preventScroll: true });
        });
    }
    onBlur({ relatedTarget }) {
        const stays = relatedTarget instanceof Node && this.element.contains(relatedTarget);
        // editAndOpen may already have named another card; the late blur of this one must not
        // erase that.
        if (!stays && this.view.focusedId() === this.node().id)
            this.view.focusedId.set(null);
    }
    onKey(event) {
        // Keys from the inspector's fields bubble up to here. Without this branch, Enter or Space
        // in a field would toggle the card.
        if (event.target !== this.element) {
            // Out of a field and back to its card. The next Escape closes that.
            if (event.key === 'Escape' && !event.defaultPrevented)
                this.focus();
            return;
        }
        if (event.key !== 'Enter' && event.key !== ' ')
            return;
        // Space would otherwise scroll the page as well.
        event.preventDefault();
        this.actions.toggleEdit(this.node().id);
    }
    onDragLeave({ relatedTarget }) {
        // dragleave also fires when the pointer passes onto a child of the card, which is not
        // leaving it.
        const stays = relatedTarget instanceof Node && this.element.contains(relatedTarget);
        if (!stays)
            this.drag.leave(this.node().id);
    }
};
// The host bindings tolerate a step that has just been deleted: step() is then undefined and the
// card counts as disabled.
StepCardComponent = __decorate([
    Component({
        selector: 'qx-step-card',
        imports: [IconComponent, StepDryRunComponent, StepInspectorComponent, StepToolbarComponent],
        host: {
            role: 'group',
            tabindex: '0',
            '[attr.aria-label]': '"Step " + number() + ": " + step()?.name',
            '[attr.data-node-id]': 'node().id',
            '[attr.data-step-id]': 'node().id',
            '[attr.draggable]': '!isOpen() || null',
            '[class.is-disabled]': '!step()?.enabled',
            '[class.is-editing]': 'isEditing()',
            '[class.is-tried]': 'isTried()',
            '[class.is-control]': 'isControl()',
            '[class.is-invalid]': 'invalid()',
            '[class.is-dragged]': 'drag.dragStepId() === node().id',
            '[class.is-drop-before]': 'dropSide() === "before"',
            '[class.is-drop-after]': 'dropSide() === "after"',
            '(mouseenter)': 'isNear.set(true)',
            '(mouseleave)': 'isNear.set(false)',
            '(focusin)': 'onFocus($event)',
            '(focusout)': 'onBlur($event)',
            '(keydown)': 'onKey($event)',
            '(dragstart)': 'drag.start($event, node().id, element)',
            '(dragleave)': 'onDragLeave($event)',
            '(drop)': 'drag.drop($event, node().id)',
            '(dragend)': 'drag.end()',
        },
        templateUrl: './step-card.html',
        styleUrls: ['./card.css', './step-card.css'],
    })
], StepCardComponent);
export { StepCardComponent };
