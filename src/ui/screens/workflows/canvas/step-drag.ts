import { Injectable, inject, signal } from '@angular/core';

import { StepActions } from './step-actions';

/** The step that is dragged to another place in its list, and the card that it is over. */
@Injectable()
export class StepDrag {
  private readonly actions = inject(StepActions);

  readonly dragStepId = signal<string | null>(null);
  readonly dragOverStepId = signal<string | null>(null);
  /** Whether it would land after that card: the pointer is in its lower half. */
  readonly isAfter = signal(false);

  start(event: DragEvent, id: string, card: HTMLElement): void {
    this.dragStepId.set(id);
    const { left, top } = card.getBoundingClientRect();
    event.dataTransfer?.setData('text/plain', id);
    event.dataTransfer?.setDragImage(card, event.clientX - left, event.clientY - top);
    if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move';
  }

  over(event: DragEvent, id: string, card: HTMLElement): void {
    const dragged = this.dragStepId();
    if (!dragged) return;
    const { top, height } = card.getBoundingClientRect();
    const isAfter = event.clientY > top + height / 2;
    // Without a mark, and with the pointer that says no, where a drop would change nothing.
    if (!this.actions.canDrop(dragged, id, isAfter)) return this.leave(id);
    event.preventDefault();
    this.dragOverStepId.set(id);
    this.isAfter.set(isAfter);
  }

  leave(id: string): void {
    if (this.dragOverStepId() === id) this.dragOverStepId.set(null);
  }

  drop(event: DragEvent, id: string): void {
    event.preventDefault();
    const dragged = this.dragStepId();
    if (dragged) this.actions.dropStep(dragged, id, this.isAfter());
    this.end();
  }

  end(): void {
    this.dragStepId.set(null);
    this.dragOverStepId.set(null);
  }
}
