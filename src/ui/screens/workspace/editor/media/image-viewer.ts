/*
 * Shows a picture either fitted to its canvas or at a fixed zoom, and lets the user zoom by steps
 * or wheel and drag the view. Zoom and natural size are signals from which the label, the width
 * and the line of facts are derived. Steps, the wheel and actual size all go through one method
 * that sets the zoom and then corrects the scroll position after rendering; going back to fit only
 * clears the zoom.
 */
import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  linkedSignal,
  signal,
  viewChild,
} from '@angular/core';

import { formatBytes } from '#shared/text/byte-size';

import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { PageStateComponent } from '../../../../kit/page/page-state';
import { type Size, fittingZoom, nextZoom } from './zoom';

/** Shows a picture in steps of zoom. */
@Component({
  selector: 'qx-ide-image-viewer',
  imports: [IconButtonComponent, PageStateComponent],
  templateUrl: './image-viewer.html',
  styleUrl: './image-viewer.css',
})
export class IdeImageViewerComponent {
  readonly src = input.required<string>();
  readonly name = input('');
  readonly mime = input('');
  /** In bytes. */
  readonly size = input(0);

  private readonly injector = inject(Injector);
  private readonly canvas = viewChild<ElementRef<HTMLElement>>('canvas');

  /** Null shows the whole picture. */
  protected readonly zoom = signal<number | null>(null);
  /**
   * Unknown until the picture has loaded; the width and the dimensions in the facts wait for it.
   */
  private readonly natural = signal<Size | undefined>(undefined);
  /** The picture can't be drawn. Another one may. */
  protected readonly error = linkedSignal({ source: this.src, computation: () => false });

  protected readonly zoomLabel = computed(() => {
    const zoom = this.zoom();
    return zoom === null ? 'Fit' : `${Math.round(zoom * 100)}%`;
  });
  /**
   * Null while fitting or before loading. A picture 800 wide at zoom 0.5 gets 400, and a tiny one
   * never less than 1.
   */
  protected readonly imageWidth = computed(() => {
    const zoom = this.zoom();
    const natural = this.natural();
    return zoom === null || !natural ? null : Math.max(1, Math.round(natural.width * zoom));
  });
  protected readonly metadata = computed(() => {
    const natural = this.natural();
    // A missing fact is false, undefined or empty, and is dropped together with its separator.
    const facts = [
      natural && `${natural.width} × ${natural.height}`,
      this.size() > 0 && formatBytes(this.size()),
      this.mime(),
    ];
    return facts.filter(Boolean).join('  ·  ');
  });

  protected fit(): void {
    this.zoom.set(null);
  }

  protected actualSize(): void {
    this.zoomTo(1);
  }

  protected zoomIn(): void {
    this.stepZoom(1);
  }

  protected zoomOut(): void {
    this.stepZoom(-1);
  }

  private stepZoom(direction: 1 | -1, pointer?: MouseEvent): void {
    // From fit, the step starts at the zoom that fitting amounts to.
    this.zoomTo(nextZoom(this.zoom() ?? this.effectiveFitZoom(), direction), pointer);
  }

  private effectiveFitZoom(): number {
    const canvas = this.canvas()?.nativeElement;
    const room = canvas && { width: canvas.clientWidth, height: canvas.clientHeight };
    return fittingZoom(this.natural(), room);
  }

  /** What is under the pointer, or else in the middle, stays there. */
  private zoomTo(zoom: number, pointer?: MouseEvent): void {
    const canvas = this.canvas()?.nativeElement;
    const image = canvas?.querySelector('img');
    this.zoom.set(zoom);
    if (!canvas || !image) return;
    const frame = canvas.getBoundingClientRect();
    const x = pointer?.clientX ?? frame.left + frame.width / 2;
    const y = pointer?.clientY ?? frame.top + frame.height / 2;
    // Measured before the render, while the picture still has its old size.
    const before = image.getBoundingClientRect();
    const keepPlace = () => {
      const after = image.getBoundingClientRect();
      const across = (x - before.left) / before.width;
      const down = (y - before.top) / before.height;
      // With x 300, an old left of 100 and width of 400, the point lies halfway across. At width
      // 800 and the same left it moves to 500, so the canvas scrolls by 200.
      canvas.scrollLeft += after.left + across * after.width - x;
      canvas.scrollTop += after.top + down * after.height - y;
    };
    // The injector is passed because event handlers run outside an injection context.
    afterNextRender(keepPlace, { injector: this.injector });
  }

  protected onWheel(event: WheelEvent): void {
    // A plain wheel goes on scrolling; with Ctrl the browser would otherwise zoom the whole page.
    if (!event.ctrlKey) return;
    event.preventDefault();
    this.stepZoom(event.deltaY < 0 ? 1 : -1, event);
  }

  protected startPan(event: PointerEvent): void {
    const canvas = this.canvas()?.nativeElement;
    if (event.button !== 0 || !canvas) return;
    event.preventDefault();
    const { scrollLeft, scrollTop } = canvas;
    const ended = new AbortController();
    const { signal: until } = ended;
    const move = ({ clientX, clientY }: PointerEvent) => {
      // Counted from where the drag began, so rounded scroll positions don't add up.
      canvas.scrollLeft = scrollLeft - (clientX - event.clientX);
      canvas.scrollTop = scrollTop - (clientY - event.clientY);
    };
    // On the window, so that the drag goes on outside the canvas. One abort removes all these
    // listeners.
    window.addEventListener('pointermove', move, { signal: until });
    for (const end of ['pointerup', 'pointercancel']) {
      window.addEventListener(end, () => ended.abort(), { signal: until });
    }
  }

  protected onLoad({ target }: Event): void {
    if (!(target instanceof HTMLImageElement)) return;
    this.natural.set({ width: target.naturalWidth, height: target.naturalHeight });
  }
}
