/*
 * Shows one widget as a tile that can be focused, dragged and resized. Focus selects it in
 * `OpenDashboard`, while settings and removal are left to the parent through outputs. During a
 * resize the tile draws a provisional size of its own, and the dashboard is edited once, when the
 * pointer is let go. Dragging the tile itself is refused meanwhile.
 */
import { Component, ElementRef, computed, inject, input, output, signal } from '@angular/core';

import type { DashboardWidget } from '#shared/dashboards/definition';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { DashboardStore } from '../dashboard-store';
import { WidgetHostComponent } from '../view/widget-host';
import type { TileSize } from './layout-edits';
import { OpenDashboard } from './open-dashboard';
import { type ResizeHandle, draggedSize } from './tile-resize';

/** A widget on the grid of the editor: it shows its data, and is selected, dragged and resized. */
@Component({
  selector: 'qx-widget-tile',
  imports: [IconButtonComponent, WidgetHostComponent],
  host: {
    role: 'group',
    draggable: 'true',
    '[attr.aria-label]': 'widget().title',
    '[attr.aria-current]': 'isSelected() || null',
    '[attr.tabindex]': 'open.tabStop() === widget().id ? 0 : -1',
    '[class.selected]': 'isSelected()',
    '[class.resizing]': 'live()',
    '[style.--columns]': 'size().w',
    '[style.--rows]': 'size().h',
    '(focus)': 'open.selectedId.set(widget().id)',
    '(dblclick)': 'settings.emit()',
    '(dragstart)': 'live() && $event.preventDefault()',
  },
  template: `
    <qx-widget-host
      inert
      [widget]="widget()"
      [state]="store.widgetStates().get(widget().id) ?? {}"
      [explained]="store.explained().has(widget().id)"
    />
    <div class="tools">
      <button
        qxIconButton="edit"
        label="Widget settings"
        small
        tabindex="-1"
        (click)="settings.emit()"
      ></button>
      <button
        qxIconButton="trash"
        label="Delete widget"
        small
        tabindex="-1"
        (click)="remove.emit()"
      ></button>
    </div>
    @if (live(); as size) {
      <output>{{ size.w }} × {{ size.h }}</output>
    }
    @for (handle of handles; track handle) {
      <span
        aria-hidden="true"
        [class]="'handle ' + handle"
        (pointerdown)="startResize($event, handle)"
      ></span>
    }
  `,
  styleUrl: './widget-tile.css',
})
export class WidgetTileComponent {
  protected readonly open = inject(OpenDashboard);
  protected readonly store = inject(DashboardStore);
  /**
   * Its parent is taken as the grid whose width decides how wide a column is.
   */
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  readonly widget = input.required<DashboardWidget>();
  readonly settings = output();
  readonly remove = output();

  protected readonly handles: readonly ResizeHandle[] = ['right', 'bottom', 'corner'];
  /** The size that the widget would get, while one of its edges is dragged. */
  protected readonly live = signal<TileSize | undefined>(undefined);
  /**
   * Feeds the style variables, so the tile grows with the pointer before anything is edited.
   */
  protected readonly size = computed(() => this.live() ?? this.widget().layout);
  protected readonly isSelected = computed(() => this.open.selectedId() === this.widget().id);

  /** Only the size at the end is an edit. */
  protected startResize(start: PointerEvent, handle: ResizeHandle): void {
    const grip = start.target;
    if (!(grip instanceof HTMLElement) || start.button !== 0) return;
    start.preventDefault();
    start.stopPropagation();
    // Kept from the start, as the distances are measured from there too. Adding them to a size
    // that already changed would count them twice.
    const { layout } = this.widget();
    const gridWidth = this.element.parentElement?.clientWidth ?? 0;
    this.open.selectedId.set(this.widget().id);
    // Set before the first move, since `dragstart` is refused only while there is a live size.
    this.live.set({ w: layout.w, h: layout.h });
    // Moves keep arriving here when the pointer leaves the narrow handle.
    grip.setPointerCapture(start.pointerId);
    grip.onpointermove = ({ clientX, clientY }) => {
      const distance = [clientX - start.clientX, clientY - start.clientY] as const;
      const size = draggedSize(layout, handle, distance, gridWidth);
      const live = this.live();
      // A new object would notify readers even with equal numbers, so small moves within one step
      // are dropped.
      if (size.w !== live?.w || size.h !== live.h) this.live.set(size);
    };
    // Also comes when the browser cancels the pointer, so the handlers are removed and the last
    // size is kept then too.
    grip.onlostpointercapture = () => {
      grip.onpointermove = null;
      grip.onlostpointercapture = null;
      const size = this.live();
      // Edited before the live size is cleared, so the tile doesn't fall back to its old size in
      // between.
      if (size) this.open.resize(this.widget(), size);
      this.live.set(undefined);
    };
  }
}
