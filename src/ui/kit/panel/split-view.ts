/*
 * Lays content next to its details and lets the user move the line between them by pointer or
 * arrow keys. Both ways end in `resize`, which clamps the wanted size, and `keep`, which puts it
 * in the `sizes` signal and in storage under the screen's name. The template hands the sizes to
 * the stylesheet as custom properties, one for each direction, so that a change of layout doesn't
 * lose the size chosen in the other one.
 */
import { Component, type ElementRef, input, linkedSignal, viewChild } from '@angular/core';

import { readStored, writeStored } from '../../services/stored-value';

/** What either side keeps at least, in pixels. */
const LEAST = 160;
const STEP = 24;

type Direction = 'row' | 'column';

/**
 * A screen's content, and beside it the details of what is chosen there: an element marked
 * `qxDetails`. Where the room is narrow they stand below each other. The user moves the line between
 * them, and finds it there again.
 */
@Component({
  selector: 'qx-split-view',
  template: `
    <div
      #frame
      class="frame"
      [class.split]="open()"
      [style.--beside.px]="sizes().row"
      [style.--below.px]="sizes().column"
    >
      <div class="content"><ng-content /></div>
      @if (open()) {
        <div
          class="line"
          role="separator"
          tabindex="0"
          aria-label="Size of the details"
          (pointerdown)="drag($event)"
          (dblclick)="reset()"
          (keydown)="onKey($event)"
        ></div>
      }
      <div class="details" [hidden]="!open()"><ng-content select="[qxDetails]" /></div>
    </div>
  `,
  styleUrl: './split-view.css',
})
export class SplitViewComponent {
  /** Keeps the place of the line apart from that of other screens. */
  readonly name = input.required<string>();
  /** Whether there are details to show. */
  readonly open = input.required<boolean>();

  private readonly frame = viewChild.required<ElementRef<HTMLElement>>('frame');
  /**
   * Starts from storage and is read again when the name changes. In between, `keep` sets it
   * directly.
   */
  protected readonly sizes = linkedSignal(() => readSizes(this.name()));

  protected drag(event: PointerEvent): void {
    const line = event.currentTarget;
    if (event.button !== 0 || !(line instanceof HTMLElement)) return;
    event.preventDefault();
    // With the capture, moves reach the line even when the pointer has left it. Losing the
    // capture, for whatever reason, ends the drag and removes both listeners.
    line.setPointerCapture(event.pointerId);
    const ended = new AbortController();
    const move = ({ clientX, clientY }: PointerEvent) => {
      const { right, bottom } = this.frame().nativeElement.getBoundingClientRect();
      // The details lie at the far edge, so their size is the distance from there: with the right
      // edge at 1000 and the pointer at 700 they get 300.
      this.resize(this.direction() === 'row' ? right - clientX : bottom - clientY);
    };
    line.addEventListener('pointermove', move, { signal: ended.signal });
    line.addEventListener('lostpointercapture', () => ended.abort(), { signal: ended.signal });
  }

  protected onKey(event: KeyboardEvent): void {
    const isBeside = this.direction() === 'row';
    const step = {
      [isBeside ? 'ArrowLeft' : 'ArrowUp']: STEP,
      [isBeside ? 'ArrowRight' : 'ArrowDown']: -STEP,
    }[event.key];
    if (step === undefined) return;
    event.preventDefault();
    // Measured and not taken from `sizes`, which holds nothing for this direction until the line
    // has been moved.
    const details = this.frame().nativeElement.querySelector('.details')?.getBoundingClientRect();
    if (details) this.resize((isBeside ? details.width : details.height) + step);
  }

  protected reset(): void {
    // Undefined takes the custom property away, so the stylesheet decides again. The size of the
    // other direction stays.
    this.keep({ ...this.sizes(), [this.direction()]: undefined });
  }

  private direction(): Direction {
    const { flexDirection } = getComputedStyle(this.frame().nativeElement);
    return flexDirection === 'column' ? 'column' : 'row';
  }

  private resize(size: number): void {
    const direction = this.direction();
    const { width, height } = this.frame().nativeElement.getBoundingClientRect();
    const most = (direction === 'row' ? width : height) - LEAST;
    // The lower bound is applied last and wins in a small frame: 300 pixels leave a `most` of 140,
    // and the result is still 160. In 1000 pixels, a wanted 900 becomes 840.
    this.keep({ ...this.sizes(), [direction]: Math.round(Math.max(LEAST, Math.min(size, most))) });
  }

  private keep(sizes: Partial<Record<Direction, number>>): void {
    this.sizes.set(sizes);
    writeStored(keyOf(this.name()), sizes);
  }
}

const keyOf = (name: string): string => `orvane:split:${name}`;

function readSizes(name: string): Partial<Record<Direction, number>> {
  // What is stored may be missing or of another shape: `Object` makes an empty object of null or
  // undefined, so that taking it apart can't throw.
  const { row, column } = Object(readStored(keyOf(name)));
  return {
    row: typeof row === 'number' ? row : undefined,
    column: typeof column === 'number' ? column : undefined,
  };
}
