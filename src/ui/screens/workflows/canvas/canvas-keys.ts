import { Injectable, inject } from '@angular/core';

import { keyOf } from '../../../kit/keyboard/keyboard-scope';
import { isEditableTarget, undoRedoFromKeydown } from '../../../kit/keyboard/undo-redo';
import { WorkflowEditing } from '../editing/workflow-editing';
import { CanvasView } from './canvas-view';
import { StepActions } from './step-actions';

/** The chords of the canvas, which the window's own shortcuts leave alone. */
export const CANVAS_CHORDS = ['mod+z', 'mod+shift+z', 'mod+y', 'mod+d'];

/** By how many pixels the drawing moves, on both axes. */
const PANS: Readonly<Record<string, readonly [number, number]>> = {
  ArrowUp: [0, 1],
  ArrowDown: [0, -1],
  ArrowLeft: [1, 0],
  ArrowRight: [-1, 0],
};

/** What the keys do on the canvas. Fields and buttons on it keep theirs. */
@Injectable()
export class CanvasKeys {
  private readonly editing = inject(WorkflowEditing);
  private readonly view = inject(CanvasView);
  private readonly actions = inject(StepActions);

  /** Answers whether the key did something. */
  press(event: KeyboardEvent, resetView: () => void): boolean {
    if (isEditableTarget(event.target)) return false;
    const { view, actions } = this;
    // The card that was reached by keyboard, or else the open one.
    const chosen = cardAt(event) ?? view.expandedId();
    const sparesOpen = view.sparesOpen && !cardAt(event);
    const isCommand = event.ctrlKey || event.metaKey;

    const history = undoRedoFromKeydown(event);
    if (history) return done(() => this.editing[history]());
    if (isCommand && keyOf(event) === 'd') {
      return chosen !== null && done(() => actions.duplicateStep(chosen));
    }
    if (event.key === 'Delete' || event.key === 'Backspace') {
      if (chosen === null) return false;
      return event.repeat || sparesOpen || done(() => actions.deleteStep(chosen));
    }
    view.sparesOpen = false;
    const pan = PANS[event.key];
    if (pan) {
      if (this.walk(event)) return true;
      const distance = event.shiftKey ? 96 : 48;
      return done(() => view.panDir(pan[0] * distance, pan[1] * distance));
    }
    switch (event.key) {
      case 'Escape':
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
  private walk(event: KeyboardEvent): boolean {
    const id = cardAt(event);
    if (!id) return false;
    const { key } = event;
    const ids = [...this.editing.places().keys()];
    const next = ids[ids.indexOf(id) + (key === 'ArrowDown' || key === 'ArrowRight' ? 1 : -1)];
    if (next) this.view.focusedId.set(next);
    return true;
  }
}

const cardAt = ({ target }: KeyboardEvent): string | undefined =>
  target instanceof HTMLElement ? target.dataset['stepId'] : undefined;

function done(run: () => void): true {
  run();
  return true;
}
