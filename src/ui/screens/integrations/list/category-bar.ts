/*
 * Groups the records of a list and writes the chosen group into the filters of that list, which
 * also says which button is pressed. The only state kept here is whether the buttons overflow,
 * measured by an observer for as long as the strip is on the page.
 */
import {
  Component,
  type ElementRef,
  computed,
  effect,
  input,
  signal,
  viewChild,
} from '@angular/core';

import { ALL } from '../../../kit/collection/filters';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import type { ConnectorList } from '../connector-kind';

/** How far an arrow scrolls, in pixels. */
const STEP = 220;

/** Narrows a list to one of its groups. Shows once there are two of them. */
@Component({
  selector: 'qx-category-bar',
  imports: [IconButtonComponent],
  template: `
    @if (groups().length > 1) {
      @if (overflows()) {
        <button
          qxIconButton="chevron-left"
          label="Scroll categories left"
          small
          (click)="scroll(-1)"
        ></button>
      }
      <div #strip role="group" aria-label="Categories">
        @for (group of choices(); track group.value) {
          <button
            type="button"
            class="qx-button qx-button-ghost qx-button-small"
            [attr.aria-pressed]="list().filters().group === group.value"
            (click)="list().setFilters({ group: group.value })"
          >
            {{ group.label }} <span>{{ group.count.toLocaleString() }}</span>
          </button>
        }
      </div>
      @if (overflows()) {
        <button
          qxIconButton="chevron-right"
          label="Scroll categories right"
          small
          (click)="scroll(1)"
        ></button>
      }
    }
  `,
  styles: `
    :host {
      display: flex;
      min-width: 0;
    }

    div {
      display: flex;
      gap: var(--qx-space-1);
      min-width: 0;
      padding: 2px;
      margin: -2px;
      overflow: auto hidden;
      scrollbar-width: none;
    }

    span {
      color: var(--qx-text-muted);
      font-weight: 400;
    }
  `,
})
export class CategoryBarComponent {
  readonly list = input.required<ConnectorList>();
  private readonly strip = viewChild<ElementRef<HTMLElement>>('strip');

  /** There are more of them than fit. */
  protected readonly overflows = signal(false);
  /**
   * Counted from all records, not the filtered ones, so a search does not change the numbers or
   * make groups disappear. Three in Mail and one in Chat give Chat 1, then Mail 3.
   */
  protected readonly groups = computed(() =>
    [...Map.groupBy(this.list().records(), ({ group }) => group)]
      .map(([group, { length }]) => ({ value: group, label: group, count: length }))
      .toSorted((one, other) => one.label.localeCompare(other.label)),
  );
  protected readonly choices = computed(() => [
    { value: ALL, label: 'All categories', count: this.list().records().length },
    ...this.groups(),
  ]);

  constructor() {
    // The strip is there only with two or more groups. As it comes or goes the effect runs again,
    // and the cleanup lets go of the old observer.
    effect((onCleanup) => {
      const strip = this.strip()?.nativeElement;
      if (!strip) return;
      const parent = strip.parentElement ?? strip;
      // Measured against the parent, because the arrows take room from the strip itself. With 500
      // pixels of buttons in a parent of 520, arrows that already show would narrow the strip
      // below 500 and so keep themselves there.
      const observer = new ResizeObserver(() =>
        this.overflows.set(strip.scrollWidth > parent.clientWidth),
      );
      observer.observe(parent);
      observer.observe(strip);
      onCleanup(() => observer.disconnect());
    });
  }

  protected scroll(way: 1 | -1): void {
    this.strip()?.nativeElement.scrollBy({ left: way * STEP, behavior: 'smooth' });
  }
}
