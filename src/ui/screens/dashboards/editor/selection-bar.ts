/*
 * Shows a toolbar for the selected widget, with buttons for its size, its place, its data and its
 * removal. The template reads the selection from `OpenDashboard`, and without one the bar has no
 * content. Size and place go through `WidgetEdits`, which turns a click into an edit of the open
 * dashboard; the changed widget then comes back through the same selection and updates the
 * numbers. The stepper buttons are disabled at the limits of the layout, which the edits enforce
 * as well.
 */
import { Component, inject, output } from '@angular/core';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { DashboardStore } from '../dashboard-store';
import { OpenDashboard } from './open-dashboard';
import { WidgetEdits } from './widget-edits';

/** The size and the place of the selected widget, without a pointer too. */
@Component({
  selector: 'qx-selection-bar',
  imports: [IconButtonComponent],
  host: { role: 'toolbar', 'aria-label': 'Selected widget' },
  template: `
    @if (open.selected(); as widget) {
      @let layout = widget.layout;
      <strong [title]="widget.title">{{ widget.title }}</strong>
      <span class="size">{{ layout.w }}/12 col · {{ layout.h }}h</span>
      <div class="stepper">
        <button
          qxIconButton="minus"
          label="Narrower"
          small
          [disabled]="layout.w <= layout.minW"
          (click)="edits.adjust(widget, { w: -1 })"
        ></button>
        <span>{{ layout.w }}w</span>
        <button
          qxIconButton="plus"
          label="Wider"
          small
          [disabled]="layout.w >= layout.maxW"
          (click)="edits.adjust(widget, { w: 1 })"
        ></button>
      </div>
      <div class="stepper">
        <button
          qxIconButton="minus"
          label="Lower"
          small
          [disabled]="layout.h <= layout.minH"
          (click)="edits.adjust(widget, { h: -1 })"
        ></button>
        <span>{{ layout.h }}h</span>
        <button
          qxIconButton="plus"
          label="Higher"
          small
          [disabled]="layout.h >= layout.maxH"
          (click)="edits.adjust(widget, { h: 1 })"
        ></button>
      </div>
      <div>
        <button
          small
          [qxIconButton]="edits.isMaximized(widget) ? 'minimize' : 'maximize'"
          [label]="edits.isMaximized(widget) ? 'Restore Size' : 'Maximize Full Width'"
          (click)="edits.toggleMaximize(widget)"
        ></button>
        <button
          qxIconButton="layout"
          label="Usual size of such a widget"
          small
          (click)="edits.fit(widget)"
        ></button>
        <button
          qxIconButton="arrow-left"
          label="Move before the previous widget"
          small
          (click)="edits.move(widget, -1)"
        ></button>
        <button
          qxIconButton="arrow-right"
          label="Move behind the next widget"
          small
          (click)="edits.move(widget, 1)"
        ></button>
        <button
          qxIconButton="refresh"
          label="Refresh data"
          small
          [class.qx-spin]="store.widgetStates().get(widget.id)?.loading"
          (click)="store.executeWidgetQuery(widget.id)"
        ></button>
        <button
          qxIconButton="edit"
          label="Widget settings"
          small
          (click)="openSettings.emit()"
        ></button>
        <button
          qxIconButton="trash"
          label="Delete widget"
          small
          (click)="open.removeWidget(widget.id)"
        ></button>
      </div>
    }
  `,
  styles: `
    :host {
      position: sticky;
      bottom: var(--qx-space-2);
      z-index: 4;
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      justify-content: center;
      gap: var(--qx-space-1) var(--qx-space-3);
      width: fit-content;
      max-width: 100%;
      margin: auto auto 0;
      padding: var(--qx-space-1) var(--qx-space-3);
      border: 1px solid var(--qx-border-strong);
      border-radius: var(--qx-radius-large);
      background: var(--qx-bg-elevated);
      box-shadow: var(--qx-shadow-elevated);
      font-size: var(--qx-type-control);
      font-variant-numeric: tabular-nums;
    }

    strong {
      overflow: hidden;
      max-width: 14rem;
      font-weight: 600;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    .size {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      white-space: nowrap;
    }

    div {
      display: flex;
      align-items: center;
    }

    .stepper span {
      min-width: 2rem;
      text-align: center;
    }
  `,
})
export class SelectionBarComponent {
  /**
   * Gives the widget as it is after the latest edit or undo, since the selection is kept as an id
   * and looked up anew. Removing goes here directly, and selects a neighbour, so the bar moves on
   * to that one.
   */
  protected readonly open = inject(OpenDashboard);
  /**
   * Takes steps relative to the present size: at 11 columns with a maximum of 12, "Wider" gives 12
   * and is then disabled. It also remembers the size from before maximising, for as long as this
   * instance lives; without a remembered size, restoring falls back to the usual one for the type.
   * Moving past the edge of a section leads into the neighbouring section.
   */
  protected readonly edits = inject(WidgetEdits);
  /**
   * Asked for the loading state, which spins the refresh icon, and to run the widget's query
   * again. Neither passes through `edit`.
   */
  protected readonly store = inject(DashboardStore);

  /**
   * Carries no widget: the listener finds it in `OpenDashboard.selected`, which is set whenever
   * the button can be clicked.
   */
  readonly openSettings = output();
}
