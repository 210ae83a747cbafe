import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  DestroyRef,
  ElementRef,
  afterNextRender,
  computed,
  contentChild,
  inject,
  input,
  signal,
} from '@angular/core';

import { ListRowsDirective } from '../../../../kit/list/list-rows';

/** Rows that are drawn beyond each end of the view, so that scrolling never shows a gap. */
const SPARE = 12;

/**
 * One of the lists inside an element marked `data-scroller`, of which only the rows in view exist.
 * All rows are equally high. What they are for screen readers is up to their owner.
 */
@Component({
  selector: 'qx-row-window',
  imports: [NgTemplateOutlet],
  host: { role: 'presentation', '[style.height.px]': 'rows().items().length * rowHeight()' },
  template: `
    <div role="presentation" [style.transform]="'translateY(' + first() * rowHeight() + 'px)'">
      @for (item of view(); track identify()(item)) {
        <ng-container
          [ngTemplateOutlet]="rows().template"
          [ngTemplateOutletContext]="{ $implicit: item }"
        />
      }
    </div>
  `,
  styles: `
    :host {
      display: block;
      overflow: hidden;
      contain: strict;
    }
  `,
})
export class RowWindowComponent<Item> {
  /** In pixels. */
  readonly rowHeight = input.required<number>();
  readonly identify = input.required<(item: Item) => string>();

  protected readonly rows = contentChild.required<ListRowsDirective<Item>>(ListRowsDirective);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly owner = inject(DestroyRef);
  /** Pixels of the list above the view, and those of the view. */
  private readonly above = signal(0);
  private readonly height = signal(0);

  protected readonly first = computed(() => {
    const inView = Math.floor(this.above() / this.rowHeight()) - SPARE;
    return Math.max(0, Math.min(inView, this.rows().items().length - 1));
  });
  protected readonly view = computed(() => {
    const end = Math.ceil((this.above() + this.height()) / this.rowHeight()) + SPARE;
    return this.rows().items().slice(this.first(), Math.max(end, 0));
  });

  constructor() {
    afterNextRender(() => {
      const scroller = this.host.closest<HTMLElement>('[data-scroller]');
      if (!scroller) return;
      const measure = () => {
        const offset = scroller.getBoundingClientRect().top - this.host.getBoundingClientRect().top;
        this.above.set(offset);
        this.height.set(scroller.clientHeight);
      };
      scroller.addEventListener('scroll', measure, { passive: true });
      // What stands above this list may grow and shrink, and moves it.
      const observer = new ResizeObserver(measure);
      for (const element of [scroller, ...scroller.children]) observer.observe(element);
      this.owner.onDestroy(() => {
        scroller.removeEventListener('scroll', measure);
        observer.disconnect();
      });
    });
  }
}
