import { Injectable, computed, signal } from '@angular/core';

import type { Box, Point } from './edge-drawing';

const ZOOM = { least: 0.25, most: 2, step: 0.1 };
/** Cards are drawn as far as this beyond the edges of the view, in pixels of the drawing. */
const MARGIN = 320;
/** The drawn part moves on in steps of this size, so that a pan draws nothing most of the time. */
const TILE = 320;
/** In a view this short, less room is left free above the first cards. */
const SHORT = { view: 720, panY: -64 };
/** Below this zoom nobody wants to fill in a form. */
const READABLE = 0.8;
/** Below this one nobody can read the names of the steps. */
const LEGIBLE = 0.75;
/** So far the actions of a card reach above it. */
const TOOLBAR = 18;
/** So far the controls reach from the left. */
const CONTROLS = 340;
/** Free room around a card that is brought into view. */
const AIR = 24;

/** From one side to the other. */
type Stretch = Pick<Box, 'left' | 'right'>;

/** What the user sees of the workflow: which part, how large, and which card is open. */
@Injectable()
export class CanvasView {
  readonly panX = signal(0);
  readonly panY = signal(0);
  readonly zoom = signal(1);
  /** The next move of the drawing is shown on its way. */
  readonly isGliding = signal(false);
  /** The user holds the drawing and moves it. */
  readonly isDragging = signal(false);
  readonly viewportWidth = signal(960);
  readonly viewportHeight = signal(640);

  /** The step whose inspector is open. */
  readonly expandedId = signal<string | null>(null);
  /** The step whose test panel is open. */
  readonly activeDryRunId = signal<string | null>(null);

  /** The card that has the focus, or something in it. */
  readonly focusedId = signal<string | null>(null);
  /** Another card was just deleted: who presses Delete twice does not mean the open one. */
  sparesOpen = false;
  /** Where the last reset has led. */
  private begun = '0,0,1';
  /** The pan and zoom before a card opened, and the place to which that has led. */
  private former?: { readonly view: readonly [number, number, number]; readonly left: string };

  /** The part of the drawing in which cards are drawn. */
  readonly drawn = computed(() => this.drawnPart(), { equal: isSameBox });

  /** Closes the inspector. Answers whether one was open. */
  closeOpen(): boolean {
    const isOpen = this.expandedId() !== null;
    this.expandedId.set(null);
    return isOpen;
  }

  panDir(dx: number, dy: number): void {
    this.moveTo({ x: this.panX() + dx, y: this.panY() + dy });
  }

  moveTo({ x, y }: Point, glides = false): void {
    this.isGliding.set(glides);
    this.panX.set(x);
    this.panY.set(y);
  }

  zoomIn(): void {
    this.zoomAt(this.middle(), this.zoom() + ZOOM.step);
  }

  zoomOut(): void {
    this.zoomAt(this.middle(), this.zoom() - ZOOM.step);
  }

  /** What lies under the point, in pixels of the viewport, stays there. */
  zoomAt({ x, y }: Point, wanted: number): void {
    const before = this.zoom();
    // Whole percents: steps of 0.05 add up to 0.9500000000000001 otherwise.
    const zoom = Math.round(Math.min(Math.max(wanted, ZOOM.least), ZOOM.most) * 100) / 100;
    const ratio = zoom / before;
    this.zoom.set(zoom);
    this.moveTo({ x: x - (x - this.panX()) * ratio, y: y - (y - this.panY()) * ratio });
  }

  /** Shows the first of the parts that is readable as a whole, else the last one. */
  reset(parts: readonly Stretch[], glides = true): void {
    const width = this.viewportWidth();
    const fitting = ({ left, right }: Stretch) =>
      Math.floor(Math.min((width - 2 * AIR) / (right - left), 1) * 100) / 100;
    const part = parts.find((each) => fitting(each) >= LEGIBLE);
    const { left, right } = part ?? parts.at(-1) ?? { left: 0, right: width };
    this.zoom.set(part ? fitting(part) : 1);
    const x = Math.round((width - (left + right) * this.zoom()) / 2);
    this.moveTo({ x, y: this.viewportHeight() < SHORT.view ? SHORT.panY : 0 }, glides);
    this.begun = this.place();
  }

  /** Nobody has moved the drawing since the last reset. */
  isAsBegun(): boolean {
    return this.begun === this.place();
  }

  center(box: Box): void {
    const zoom = this.zoom();
    const { x, y } = this.middle();
    const center = centerOf(box);
    this.moveTo({ x: x - center.x * zoom, y: y - center.y * zoom }, true);
  }

  /**
   * Brings a card up that opened: large enough to read and type in, in sight to its end, and beside the
   * controls where there is room.
   */
  bringUp(box: Box): void {
    const { former } = this;
    const isKept = former?.left === this.place();
    const [x, y, zoom] = isKept ? former.view : [this.panX(), this.panY(), this.zoom()];
    const isTooHigh = (box.bottom - box.top + 2 * TOOLBAR) * this.zoom() > this.viewportHeight();
    if (this.zoom() < READABLE || isTooHigh) {
      this.zoom.set(1);
      this.center(box);
    }
    this.revealCard(box);
    const left = box.left * this.zoom() + this.panX();
    const free = this.viewportWidth() - AIR - (box.right - box.left) * this.zoom();
    if (left < CONTROLS && free >= CONTROLS) {
      this.moveTo({ x: this.panX() + CONTROLS - left, y: this.panY() }, true);
    }
    this.former = { view: [x, y, zoom], left: this.place() };
  }

  /** Shows what was in sight before a card opened, unless the user has moved the drawing since. */
  goBack(): void {
    const { former } = this;
    this.former = undefined;
    if (!former || former.left !== this.place()) return;
    const [x, y, zoom] = former.view;
    this.zoom.set(zoom);
    this.moveTo({ x, y }, true);
  }

  /** Together with what can be done with it. */
  revealCard(box: Box): void {
    this.reveal({ ...box, top: box.top - TOOLBAR });
  }

  /** Moves no further than it takes to see the whole box, or its beginning if it is too large. */
  reveal(box: Box): void {
    const zoom = this.zoom();
    const x = shown(this.panX(), box.left * zoom, box.right * zoom, this.viewportWidth());
    const y = shown(this.panY(), box.top * zoom, box.bottom * zoom, this.viewportHeight());
    if (x !== this.panX() || y !== this.panY()) this.moveTo({ x, y }, true);
  }

  /** After a change that moved everything out of sight, such as an import: goes to what is nearest. */
  findAgain(cards: readonly Box[]): void {
    const { left, top, right, bottom } = this.part();
    const away = (card: Box) => {
      const { x, y } = centerOf(card);
      return Math.max(left - x, x - right, 0) + Math.max(top - y, y - bottom, 0);
    };
    const distances = cards.map(away);
    const least = Math.min(...distances);
    const nearest = cards[distances.indexOf(least)];
    if (least > 0 && nearest) this.revealCard(nearest);
  }

  private place(): string {
    return [this.panX(), this.panY(), this.zoom()].join();
  }

  private part(): Box {
    const zoom = this.zoom();
    const [left, top] = [-this.panX() / zoom, -this.panY() / zoom];
    const right = left + this.viewportWidth() / zoom;
    return { left, top, right, bottom: top + this.viewportHeight() / zoom };
  }

  private middle(): Point {
    return { x: this.viewportWidth() / 2, y: this.viewportHeight() / 2 };
  }

  private drawnPart(): Box {
    const { left, top, right, bottom } = this.part();
    const before = (edge: number) => Math.floor((edge - MARGIN) / TILE) * TILE;
    const after = (edge: number) => Math.ceil((edge + MARGIN) / TILE) * TILE;
    return {
      left: before(left),
      top: before(top),
      right: after(right),
      bottom: after(bottom),
    };
  }
}

const centerOf = ({ left, top, right, bottom }: Box): Point => ({
  x: (left + right) / 2,
  y: (top + bottom) / 2,
});

/** The pan on one axis at which the stretch from `start` to `end` can be seen. */
function shown(pan: number, start: number, end: number, size: number): number {
  const air = Math.max(Math.min(AIR, (size - (end - start)) / 2), 0);
  if (start + pan < air || end - start > size) return air - start;
  return end + pan > size - air ? size - air - end : pan;
}

const isSameBox = (one: Box, other: Box) =>
  one.left === other.left &&
  one.top === other.top &&
  one.right === other.right &&
  one.bottom === other.bottom;
