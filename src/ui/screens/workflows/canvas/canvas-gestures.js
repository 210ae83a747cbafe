var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { DestroyRef, Directive, ElementRef, effect, inject, output } from '@angular/core';
import { isEditableTarget } from '../../../kit/keyboard/undo-redo';
import { CanvasView } from './canvas-view';
import { StepDrag } from './step-drag';
const WHEEL_STEP = 0.05;
const NARROWEST = 360;
/** Near an edge, each moment of a drag moves the drawing this far. */
const EDGE = { width: 40, pan: 16 };
/**
 * Moves and zooms the drawing with pointer and wheel. It listens by itself: a listener in a template
 * would have the canvas checked for changes at every move of the pointer.
 */
let CanvasGesturesDirective = class CanvasGesturesDirective {
    view = inject(CanvasView);
    drag = inject(StepDrag);
    viewport = inject(ElementRef).nativeElement;
    /** The size of the viewport is known for the first time. */
    measured = output();
    /** A double click on a card gives its step, one beside the cards nothing. */
    doubleClicked = output();
    isMeasured = false;
    /** The pointer minus the pan, where the drag began. */
    dragStart = { x: 0, y: 0 };
    constructor() {
        const { viewport } = this;
        viewport.addEventListener('pointerdown', (event) => this.onPointerDown(event));
        viewport.addEventListener('pointermove', (event) => this.onPointerMove(event));
        viewport.addEventListener('pointerup', () => this.view.isDragging.set(false));
        viewport.addEventListener('pointercancel', () => this.view.isDragging.set(false));
        viewport.addEventListener('dragover', (event) => this.panAtEdge(event));
        viewport.addEventListener('wheel', (event) => this.onWheel(event), { passive: false });
        viewport.addEventListener('dblclick', ({ target }) => this.onDoubleClick(target));
        if (typeof ResizeObserver === 'undefined')
            return;
        const observer = new ResizeObserver(() => this.measure());
        observer.observe(viewport);
        inject(DestroyRef).onDestroy(() => observer.disconnect());
    }
    onPointerDown(event) {
        if (event.button !== 0 || isEditableTarget(event.target))
            return;
        this.viewport.focus({ preventScroll: true });
        if (cardOf(event.target))
            return;
        this.view.isDragging.set(true);
        this.dragStart = {
            x: event.clientX - this.view.panX(),
            y: event.clientY - this.view.panY(),
        };
        try {
            this.viewport.setPointerCapture(event.pointerId);
        }
        catch {
            // The drag goes on as long as the pointer stays over the viewport.
        }
        event.preventDefault();
    }
    onPointerMove({ clientX, clientY }) {
        if (!this.view.isDragging())
            return;
        this.view.moveTo({ x: clientX - this.dragStart.x, y: clientY - this.dragStart.y });
    }
    /** A step can be dragged further than the view reaches. */
    panAtEdge({ clientX, clientY }) {
        if (!this.drag.dragStepId())
            return;
        const { left, top, right, bottom } = this.viewport.getBoundingClientRect();
        const push = (before, after) => EDGE.pan * (Number(before < EDGE.width) - Number(after < EDGE.width));
        const dx = push(clientX - left, right - clientX);
        const dy = push(clientY - top, bottom - clientY);
        if (dx || dy)
            this.view.panDir(dx, dy);
    }
    onWheel(event) {
        if (this.scrollsInside(event.target))
            return;
        event.preventDefault();
        const { left, top } = this.viewport.getBoundingClientRect();
        const step = event.deltaY < 0 ? WHEEL_STEP : -WHEEL_STEP;
        this.view.zoomAt({ x: event.clientX - left, y: event.clientY - top }, this.view.zoom() + step);
    }
    /** Also at its end, so that reading on to the last line does not suddenly zoom. */
    scrollsInside(target) {
        for (let part = target instanceof Element ? target : null; part && part !== this.viewport; part = part.parentElement) {
            if (part.scrollHeight <= part.clientHeight)
                continue;
            if (/auto|scroll/.test(getComputedStyle(part).overflowY))
                return true;
        }
        return false;
    }
    onDoubleClick(target) {
        if (!isEditableTarget(target))
            this.doubleClicked.emit(cardOf(target));
    }
    measure() {
        const width = Math.max(Math.round(this.viewport.clientWidth), NARROWEST);
        this.view.viewportWidth.set(width);
        this.view.viewportHeight.set(this.viewport.clientHeight || 640);
        if (this.isMeasured)
            return;
        this.isMeasured = true;
        this.measured.emit();
    }
};
CanvasGesturesDirective = __decorate([
    Directive({ selector: '[qxCanvasGestures]' })
], CanvasGesturesDirective);
export { CanvasGesturesDirective };
/** Moves as one with the drawing, without a change of anything in it. */
let CanvasLayerDirective = class CanvasLayerDirective {
    view = inject(CanvasView);
    constructor() {
        const { style } = inject(ElementRef).nativeElement;
        effect(() => {
            const { panX, panY, zoom } = this.view;
            style.transform = `translate3d(${panX()}px, ${panY()}px, 0) scale(${zoom()})`;
        });
    }
};
CanvasLayerDirective = __decorate([
    Directive({ selector: '[qxCanvasLayer]', host: { '[class.is-gliding]': 'view.isGliding()' } })
], CanvasLayerDirective);
export { CanvasLayerDirective };
const DOTS_APART = 24;
/** The pattern behind the drawing follows the pan, and keeps its size. */
let CanvasDotsDirective = class CanvasDotsDirective {
    constructor() {
        const { panX, panY } = inject(CanvasView);
        const { style } = inject(ElementRef).nativeElement;
        effect(() => {
            style.transform = `translate3d(${panX() % DOTS_APART}px, ${panY() % DOTS_APART}px, 0)`;
        });
    }
};
CanvasDotsDirective = __decorate([
    Directive({ selector: '[qxCanvasDots]' })
], CanvasDotsDirective);
export { CanvasDotsDirective };
const cardOf = (target) => target instanceof Element ? target.closest('[data-node-id]') : null;
