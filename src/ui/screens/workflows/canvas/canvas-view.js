var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Injectable, computed, signal } from '@angular/core';
const ZOOM = { least: 0.25, most: 2, step: 0.1 };
/** Cards are drawn as far as this beyond the edges of the view, in pixels of the drawing. */
const MARGIN = 320;
/** The drawn part moves on in steps of this size, so that a pan draws nothing most of the time. */
const TILE = 320;
/** In a view this short, less room is left free above the first cards. */
const SHORT = { view: 720, panY: -64 };
/** Below this zoom nobody wants to fill in a form. */
const READABLE = 0.8;
/** The height of the actions above a card. */
const TOOLBAR = 36;
/** Free room around a card that is brought into view. */
const AIR = 24;
/** What the user sees of the workflow: which part, how large, and which card is open. */
let CanvasView = class CanvasView {
    panX = signal(0);
    panY = signal(0);
    zoom = signal(1);
    /** The next move of the drawing is shown on its way. */
    isGliding = signal(false);
    /** The user holds the drawing and moves it. */
    isDragging = signal(false);
    viewportWidth = signal(960);
    viewportHeight = signal(640);
    /** The step whose inspector is open. */
    expandedId = signal(null);
    /** The step whose test panel is open. */
    activeDryRunId = signal(null);
    /** The card that has the focus, or something in it. */
    focusedId = signal(null);
    /** The part of the drawing in which cards are drawn. */
    drawn = computed(() => this.drawnPart(), { equal: isSameBox });
    /** Closes the inspector. Answers whether one was open. */
    closeOpen() {
        const isOpen = this.expandedId() !== null;
        this.expandedId.set(null);
        return isOpen;
    }
    panDir(dx, dy) {
        this.moveTo({ x: this.panX() + dx, y: this.panY() + dy });
    }
    moveTo({ x, y }, glides = false) {
        this.isGliding.set(glides);
        this.panX.set(x);
        this.panY.set(y);
    }
    zoomIn() {
        this.zoomAt(this.middle(), this.zoom() + ZOOM.step);
    }
    zoomOut() {
        this.zoomAt(this.middle(), this.zoom() - ZOOM.step);
    }
    /** What lies under the point, in pixels of the viewport, stays there. */
    zoomAt({ x, y }, wanted) {
        const before = this.zoom();
        // Whole percents: steps of 0.05 add up to 0.9500000000000001 otherwise.
        const zoom = Math.round(Math.min(Math.max(wanted, ZOOM.least), ZOOM.most) * 100) / 100;
        const ratio = zoom / before;
        this.zoom.set(zoom);
        this.moveTo({ x: x - (x - this.panX()) * ratio, y: y - (y - this.panY()) * ratio });
    }
    /** The beginning of the workflow, small enough that its first two columns fit. */
    reset(firstColumnsEnd, glides = true) {
        const fitting = (this.viewportWidth() - AIR) / firstColumnsEnd;
        this.zoom.set(Math.round(Math.min(Math.max(fitting, 0.5), 1) * 100) / 100);
        this.moveTo({ x: 0, y: this.viewportHeight() < SHORT.view ? SHORT.panY : 0 }, glides);
    }
    center(box) {
        const zoom = this.zoom();
        const { x, y } = this.middle();
        this.moveTo({ x: x - ((box.left + box.right) / 2) * zoom, y: y - ((box.top + box.bottom) / 2) * zoom }, true);
    }
    /** Brings a card up that opened: large enough to read and type in. */
    bringUp(box) {
        if (this.zoom() < READABLE) {
            this.zoom.set(1);
            this.center(box);
        }
        this.reveal({ ...box, top: box.top - TOOLBAR });
    }
    /** Moves no further than it takes to see the whole box, or its beginning if it is too large. */
    reveal(box) {
        const zoom = this.zoom();
        const x = shown(this.panX(), box.left * zoom, box.right * zoom, this.viewportWidth());
        const y = shown(this.panY(), box.top * zoom, box.bottom * zoom, this.viewportHeight());
        if (x !== this.panX() || y !== this.panY())
            this.moveTo({ x, y }, true);
    }
    middle() {
        return { x: this.viewportWidth() / 2, y: this.viewportHeight() / 2 };
    }
    drawnPart() {
        const zoom = this.zoom();
        const [left, top] = [-this.panX() / zoom, -this.panY() / zoom];
        const before = (edge) => Math.floor((edge - MARGIN) / TILE) * TILE;
        const after = (edge) => Math.ceil((edge + MARGIN) / TILE) * TILE;
        return {
            left: before(left),
            top: before(top),
            right: after(left + this.viewportWidth() / zoom),
            bottom: after(top + this.viewportHeight() / zoom),
        };
    }
};
CanvasView = __decorate([
    Injectable()
], CanvasView);
export { CanvasView };
/** The pan on one axis at which the stretch from `start` to `end` can be seen. */
function shown(pan, start, end, size) {
    const air = Math.max(Math.min(AIR, (size - (end - start)) / 2), 0);
    if (start + pan < air || end - start > size)
        return air - start;
    return end + pan > size - air ? size - air - end : pan;
}
const isSameBox = (one, other) => one.left === other.left &&
    one.top === other.top &&
    one.right === other.right &&
    one.bottom === other.bottom;
