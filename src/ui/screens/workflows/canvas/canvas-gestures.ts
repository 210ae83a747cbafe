import { DestroyRef, Directive, ElementRef, effect, inject, output } from '@angular/core';

import { isEditableTarget } from '../../../kit/keyboard/undo-redo';
import { CanvasView } from './canvas-view';
import type { Point } from './edge-drawing';
import { StepDrag } from './step-drag';

const WHEEL_STEP = 0.05;
const NARROWEST = 360;
/** Near an edge, each moment of a drag moves the drawing this far. */
const EDGE = { width: 40, pan: 16 };

/**
 * Moves and zooms the drawing with pointer and wheel. It listens by itself: a listener in a template
 * would have the canvas checked for changes at every move of the pointer.
 */
@Directive({ selector: '[qxCanvasGestures]' })
export class CanvasGesturesDirective {
  private readonly view = inject(CanvasView);
  private readonly drag = inject(StepDrag);
  private readonly viewport = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  /** The size of the viewport is known for the first time. */
  readonly measured = output();
  /** A double click on a card gives its step, one beside the cards nothing. */
  readonly doubleClicked = output<HTMLElement | null>();

  private isMeasured = false;
  /** The pointer minus the pan, where the drag began. */
  private dragStart: Point = { x: 0, y: 0 };

  constructor() {
    const { viewport } = this;
    viewport.addEventListener('pointerdown', (event) => this.onPointerDown(event));
    viewport.addEventListener('pointermove', (event) => this.onPointerMove(event));
    viewport.addEventListener('pointerup', () => this.view.isDragging.set(false));
    viewport.addEventListener('pointercancel', () => this.view.isDragging.set(false));
    viewport.addEventListener('dragover', (event) => this.panAtEdge(event));
    viewport.addEventListener('wheel', (event) => this.onWheel(event), { passive: false });
    viewport.addEventListener('dblclick', ({ target }) => this.onDoubleClick(target));

    if (typeof ResizeObserver === 'undefined') return;
    const observer = new ResizeObserver(() => this.measure());
    observer.observe(viewport);
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }

  private onPointerDown(event: PointerEvent): void {
    if (event.button !== 0 || isEditableTarget(event.target)) return;
    this.view.sparesOpen = false;
    this.viewport.focus({ preventScroll: true });
    if (cardOf(event.target)) return;
    this.view.isDragging.set(true);
    this.dragStart = {
      x: event.clientX - this.view.panX(),
      y: event.clientY - this.view.panY(),
    };
    try {
      this.viewport.setPointerCapture(event.pointerId);
    } catch {
      // The drag goes on as long as the pointer stays over the viewport.
    }
    event.preventDefault();
  }

  private onPointerMove({ clientX, clientY }: PointerEvent): void {
    if (!this.view.isDragging()) return;
    this.view.moveTo({ x: clientX - this.dragStart.x, y: clientY - this.dragStart.y });
  }

  /** A step can be dragged further than the view reaches. */
  private panAtEdge({ clientX, clientY }: DragEvent): void {
    if (!this.drag.dragStepId()) return;
    const { left, top, right, bottom } = this.viewport.getBoundingClientRect();
    const push = (before: number, after: number) =>
      EDGE.pan * (Number(before < EDGE.width) - Number(after < EDGE.width));
    const dx = push(clientX - left, right - clientX);
    const dy = push(clientY - top, bottom - clientY);
    if (dx || dy) this.view.panDir(dx, dy);
  }

  private onWheel(event: WheelEvent): void {
    if (this.scrollsInside(event.target)) return;
    event.preventDefault();
    const { left, top } = this.viewport.getBoundingClientRect();
    const step = event.deltaY < 0 ? WHEEL_STEP : -WHEEL_STEP;
    this.view.zoomAt({ x: event.clientX - left, y: event.clientY - top }, this.view.zoom() + step);
  }

  /** Also at its end, so that reading on to the last line does not suddenly zoom. */
  private scrollsInside(target: EventTarget | null): boolean {
    for (
      let part = target instanceof Element ? target : null;
      part && part !== this.viewport;
      part = part.parentElement
    ) {
      if (part.scrollHeight <= part.clientHeight) continue;
      if (/auto|scroll/.test(getComputedStyle(part).overflowY)) return true;
    }
    return false;
  }

  private onDoubleClick(target: EventTarget | null): void {
    if (!isEditableTarget(target)) this.doubleClicked.emit(cardOf(target));
  }

  private measure(): void {
    if (this.viewport.clientWidth === 0) return; // It is hidden, and keeps what it shows.
    const width = Math.max(Math.round(this.viewport.clientWidth), NARROWEST);
    this.view.viewportWidth.set(width);
    this.view.viewportHeight.set(this.viewport.clientHeight || 640);
    if (this.isMeasured) return;
    this.isMeasured = true;
    this.measured.emit();
  }
}

/** Moves as one with the drawing, without a change of anything in it. */
@Directive({
  selector: '[qxCanvasLayer]',
  host: {
    '[class.is-gliding]': 'view.isGliding()',
    '[class.is-sorting]': 'drag.dragStepId() !== null',
  },
})
export class CanvasLayerDirective {
  protected readonly view = inject(CanvasView);
  protected readonly drag = inject(StepDrag);

  constructor() {
    const { style } = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    effect(() => {
      const { panX, panY, zoom } = this.view;
      style.transform = `translate3d(${panX()}px, ${panY()}px, 0) scale(${zoom()})`;
    });
  }
}

const DOTS_APART = 24;

/** The pattern behind the drawing follows the pan, and keeps its size. */
@Directive({ selector: '[qxCanvasDots]' })
export class CanvasDotsDirective {
  constructor() {
    const { panX, panY } = inject(CanvasView);
    const { style } = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    effect(() => {
      style.transform = `translate3d(${panX() % DOTS_APART}px, ${panY() % DOTS_APART}px, 0)`;
    });
  }
}

const cardOf = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLElement>('[data-node-id]') : null;
