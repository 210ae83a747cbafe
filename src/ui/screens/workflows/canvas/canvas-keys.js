/**
 * Turns a key press on the canvas into an edit, a step action or a move of the view. `press` tries
 * undo and redo first, then duplicate, then the arrows, then the single keys, and the first match
 * ends the search. An arrow goes to `walk`, which shifts the focus between cards, and pans only
 * when the target carries no step id. The open card, the focus and the pan are all kept in
 * `CanvasView`.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Injectable, inject } from '@angular/core';
import { isEditableTarget, undoRedoFromKeydown } from '../../../kit/keyboard/undo-redo';
import { WorkflowEditing } from '../editing/workflow-editing';
import { CanvasView } from './canvas-view';
import { StepActions } from './step-actions';
/** The chords of the canvas, which the window's own shortcuts leave alone. */
export const CANVAS_CHORDS = ['mod+z', 'mod+shift+z', 'mod+y', 'mod+d'];
/** By how many pixels the drawing moves, on both axes. */
const PANS = {
    ArrowUp: [0, 1],
    ArrowDown: [0, -1],
    ArrowLeft: [1, 0],
    ArrowRight: [-1, 0],
};
/** What the keys do on the canvas. Fields and buttons on it keep theirs. */
let CanvasKeys = class CanvasKeys {
    editing = inject(WorkflowEditing);
    view = inject(CanvasView);
    actions = inject(StepActions);
    /** Answers whether the key did something. */
    press(event, resetView) {
        if (isEditableTarget(event.target))
            return false;
        const { view, actions } = this;
        const open = view.expandedId();
        const isCommand = event.ctrlKey || event.metaKey;
        // The result doubles as the name of the method to call on `editing`, so the two must keep
        // the same names.
        const history = undoRedoFromKeydown(event);
        if (history)
            return done(() => this.editing[history]());
        if (isCommand && event.key.toLowerCase() === 'd') {
            return open !== null && done(() => actions.duplicateStep(open));
        }
        const pan = PANS[event.key];
        if (pan) {
            if (this.walk(event))
                return true;
            // Shift doubles the way: with it, ArrowDown gives [0, -1] * 96, so the drawing goes up
            // and the view down.
            const distance = event.shiftKey ? 96 : 48;
            return done(() => view.panDir(pan[0] * distance, pan[1] * distance));
        }
        switch (event.key) {
            case 'Delete':
            case 'Backspace':
                return open !== null && done(() => actions.deleteStep(open));
            case 'Escape':
                // Counts as used only if an inspector was open.
                return view.closeOpen();
            case '+':
            case '=':
                return done(() => view.zoomIn());
            case '-':
            case '_':
                return done(() => view.zoomOut());
            case '0':
                return done(resetView);
            default:
                return false;
        }
    }
    /** Who reached a card by keyboard goes on to the next or the previous one. */
    walk({ key, target }) {
        const id = target instanceof HTMLElement ? target.dataset['stepId'] : undefined;
        if (!id)
            return false;
        const ids = [...this.editing.places().keys()];
        // Past either end the index finds nothing: ArrowUp on the first card looks up -1. The
        // focus then stays, and the key still counts as used, so the drawing does not pan.
        const next = ids[ids.indexOf(id) + (key === 'ArrowDown' || key === 'ArrowRight' ? 1 : -1)];
        if (next)
            this.view.focusedId.set(next);
        return true;
    }
};
CanvasKeys = __decorate([
    Injectable()
], CanvasKeys);
export { CanvasKeys };
/**
 * Ignores what `run` returns, so an action without effect still counts as a used key.
 */
function done(run) {
    run();
    return true;
}
