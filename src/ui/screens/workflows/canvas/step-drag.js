var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Injectable, inject, signal } from '@angular/core';
import { StepActions } from './step-actions';
/** The step that is dragged to another place in its list, and the card that it is over. */
let StepDrag = class StepDrag {
    actions = inject(StepActions);
    dragStepId = signal(null);
    dragOverStepId = signal(null);
    /** Whether it would land after that card: the pointer is in its lower half. */
    isAfter = signal(false);
    start(event, id, card) {
        this.dragStepId.set(id);
        const { left, top } = card.getBoundingClientRect();
        event.dataTransfer?.setData('text/plain', id);
        event.dataTransfer?.setDragImage(card, event.clientX - left, event.clientY - top);
        if (event.dataTransfer)
            event.dataTransfer.effectAllowed = 'move';
    }
    over(event, id, card) {
        const dragged = this.dragStepId();
        if (!dragged)
            return;
        const { top, height } = card.getBoundingClientRect();
        const isAfter = event.clientY > top + height / 2;
        // Without a mark, and with the pointer that says no, where a drop would change nothing.
        if (!this.actions.canDrop(dragged, id, isAfter))
            return this.leave(id);
        event.preventDefault();
        this.dragOverStepId.set(id);
        this.isAfter.set(isAfter);
    }
    leave(id) {
        if (this.dragOverStepId() === id)
            this.dragOverStepId.set(null);
    }
    drop(event, id) {
        event.preventDefault();
        const dragged = this.dragStepId();
        if (dragged)
            this.actions.dropStep(dragged, id, this.isAfter());
        this.end();
    }
    end() {
        this.dragStepId.set(null);
        this.dragOverStepId.set(null);
    }
};
StepDrag = __decorate([
    Injectable()
], StepDrag);
export { StepDrag };
