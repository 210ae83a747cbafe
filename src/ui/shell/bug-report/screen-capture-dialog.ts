/*
 * Shows a captured screen and closes with the whole picture, a part cut out of it, or null. A drag
 * runs through `beginCrop`, `updateCrop` and `endCrop`, which share the point where it started and
 * keep the selection in shown pixels. Only `attachSelection` converts that selection to the
 * picture's own pixels and has it cropped. When cropping is refused, a toast gives the reason and
 * the dialog stays open for another try.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import {
  Component,
  type ElementRef,
  afterNextRender,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import type { Attachment } from '#shared/records/attachment';

import { type PixelRect, scaleCropRect } from '../../kit/composer/attachments/crop-rect';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { ToastService } from '../../services/toast';
import { cropImage } from './crop-image';

/** In pixels as they are shown. */
const SMALLEST_SIDE = 5;

/**
 * In shown pixels, counted from the top left corner of the frame.
 */
interface Point {
  readonly x: number;
  readonly y: number;
}

/**
 * Two of the keys are the strings that `cropImage` returns, so a failed crop can be passed on to
 * `refuse` as it is. A new failure there needs an entry here to compile.
 */
const refusals = {
  'no-selection': ['Select a region', 'Drag across the preview to choose an area first.'],
  'no-canvas': ['Cropping unavailable', 'This system could not create an image canvas.'],
  'too-large': [
    'Selection too large',
    'Choose a smaller screen region to stay within the 5 MB attachment limit.',
  ],
} as const;

/** Lets the user decide how much of a picture of the screen goes along. Closes with that, or null. */
@Component({
  selector: 'qx-screen-capture-dialog',
  imports: [IconButtonComponent],
  // The picture is shown in another size then, and the selection would mark another part of it.
  host: { '(window:resize)': 'cropSelection.set(undefined)' },
  templateUrl: './screen-capture-dialog.html',
  styleUrl: './screen-capture-dialog.css',
})
export class ScreenCaptureDialogComponent {
  private readonly dialog = inject<DialogRef<Attachment | null>>(DialogRef);
  private readonly capture = inject<Attachment>(DIALOG_DATA);
  private readonly toasts = inject(ToastService);
  private readonly card = viewChild.required<ElementRef<HTMLElement>>('card');
  private readonly image = viewChild.required<ElementRef<HTMLImageElement>>('image');

  protected readonly preview = `data:${this.capture.mimeType};base64,${this.capture.dataBase64}`;
  /** On the picture as it is shown. */
  protected readonly cropSelection = signal<PixelRect | undefined>(undefined);
  /**
   * A plain click leaves a selection of 0 by 0, and a drag of 40 by 3 is too thin. From 5 by 5 on,
   * a selection counts.
   */
  protected readonly hasUsableSelection = computed(() => {
    const { width = 0, height = 0 } = this.cropSelection() ?? {};
    return width >= SMALLEST_SIDE && height >= SMALLEST_SIDE;
  });
  /**
   * Set only during a drag. While it is undefined, moves and releases of the pointer change
   * nothing.
   */
  private start: Point | undefined;

  constructor() {
    // The card can be queried only once the view has rendered, so the focus cannot be set in the
    // constructor itself.
    afterNextRender(() => this.card().nativeElement.focus());
  }

  protected beginCrop(event: PointerEvent, frame: HTMLElement): void {
    if (event.button !== 0) return;
    // The drag goes on outside of the frame.
    frame.setPointerCapture(event.pointerId);
    this.start = cropPoint(event, frame);
    this.cropSelection.set({ ...this.start, width: 0, height: 0 });
  }

  protected updateCrop(event: PointerEvent, frame: HTMLElement): void {
    if (this.start) this.cropSelection.set(spanned(this.start, cropPoint(event, frame)));
  }

  protected endCrop(event: PointerEvent, frame: HTMLElement): void {
    if (!this.start) return;
    if (frame.hasPointerCapture(event.pointerId)) frame.releasePointerCapture(event.pointerId);
    // Takes in the final position, and has to come before `start` is cleared, because without a
    // start `updateCrop` does nothing.
    this.updateCrop(event, frame);
    this.start = undefined;
  }

  protected cancel(): void {
    this.dialog.close(null);
  }

  protected attachFullScreen(): void {
    this.dialog.close(this.capture);
  }

  protected attachSelection(): void {
    const selection = this.cropSelection();
    if (!selection || !this.hasUsableSelection()) {
      this.refuse('no-selection');
      return;
    }
    const image = this.image().nativeElement;
    const natural = { width: image.naturalWidth, height: image.naturalHeight };
    const shown = image.getBoundingClientRect();
    // A picture that has not loaded or is not laid out has sides of 0, which give no ratio to
    // scale by.
    if ([shown.width, shown.height, natural.width, natural.height].some((side) => side <= 0))
      return;
    // If a picture 1920 pixels wide is shown at 960, a selection 200 wide at x 100 covers 400 of
    // its own pixels from x 200.
    const cropped = cropImage(image, scaleCropRect(selection, shown, natural));
    if (typeof cropped === 'string') this.refuse(cropped);
    else this.dialog.close(cropped);
  }

  private refuse(reason: keyof typeof refusals): void {
    const [title, body] = refusals[reason];
    this.toasts.warning(title, body);
  }
}

/** Where the pointer is in the frame, or the nearest point of it. */
function cropPoint({ clientX, clientY }: PointerEvent, frame: HTMLElement): Point {
  const { left, top, width, height } = frame.getBoundingClientRect();
  // In a frame 300 wide, a pointer 20 pixels left of it gives 0, and one at 340 gives 300.
  const within = (value: number, end: number) => Math.min(Math.max(value, 0), end);
  return { x: within(clientX - left, width), y: within(clientY - top, height) };
}

/**
 * Works for drags in any direction: from (80, 60) to (30, 90) gives x 30, y 60, width 50 and
 * height 30.
 */
function spanned(one: Point, other: Point): PixelRect {
  return {
    x: Math.min(one.x, other.x),
    y: Math.min(one.y, other.y),
    width: Math.abs(one.x - other.x),
    height: Math.abs(one.y - other.y),
  };
}
