import { Injectable, inject } from '@angular/core';

import type { DashboardWidget } from '#shared/dashboards/definition';
import { GRID_COLUMNS, getDefaultWidgetLayout } from '#shared/dashboards/widget-types';

import { type TileSize, moveWidget } from './layout-edits';
import { OpenDashboard } from './open-dashboard';

/** From so many rows on, a widget of the full width counts as maximised. */
const TALL = 6;

/** What can be done with the size and the place of a widget. */
@Injectable()
export class WidgetEdits {
  private readonly open = inject(OpenDashboard);
  /** Of maximised widgets, by their ids. */
  private readonly formerSizes = new Map<string, TileSize>();

  adjust(widget: DashboardWidget, change: Partial<TileSize>): void {
    const { w, h } = widget.layout;
    this.open.resize(widget, { w: w + (change.w ?? 0), h: h + (change.h ?? 0) });
  }

  isMaximized({ layout }: DashboardWidget): boolean {
    return layout.w === GRID_COLUMNS && layout.h >= TALL;
  }

  toggleMaximize(widget: DashboardWidget): void {
    const { id, layout } = widget;
    if (this.isMaximized(widget)) {
      return this.open.resize(widget, this.formerSizes.get(id) ?? usualSize(widget));
    }
    this.formerSizes.set(id, { w: layout.w, h: layout.h });
    this.open.resize(widget, { w: GRID_COLUMNS, h: Math.max(TALL, layout.h) });
  }

  fit(widget: DashboardWidget): void {
    this.open.resize(widget, usualSize(widget));
  }

  /** Past the first or last place of its section, it goes on to the next one. */
  move({ id }: DashboardWidget, step: 1 | -1): void {
    const sections = this.open.sections();
    const at = sections.findIndex(({ widgets }) => widgets.some((each) => each.id === id));
    const section = sections[at];
    if (!section) return;
    const position = section.widgets.findIndex((each) => each.id === id) + step;
    const isInside = position >= 0 && position < section.widgets.length;
    const target = isInside ? section : sections[at + step];
    if (!target) return;
    const end = step > 0 ? 0 : target.widgets.length;
    this.open.edit((draft) => moveWidget(draft, id, target.id, isInside ? position : end));
  }
}

const usualSize = ({ type }: DashboardWidget): TileSize => getDefaultWidgetLayout(type);
