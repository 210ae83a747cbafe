import type { DashboardSection, DashboardWidget } from '#shared/dashboards/definition';
import { GRID_COLUMNS } from '#shared/dashboards/widget-types';

const SMALLEST = 2;

/**
 * Lays the widgets of each section side by side in rows, in the order in which they lie now. Widgets
 * without a section of the dashboard are in the first.
 */
export function reflowLayout(
  widgets: readonly DashboardWidget[],
  sections: readonly Pick<DashboardSection, 'id'>[],
): DashboardWidget[] {
  const known = new Set(sections.map(({ id }) => id));
  const sectionOf = ({ sectionId = '' }: DashboardWidget) =>
    known.has(sectionId) ? sectionId : sections[0]?.id;
  return [...Map.groupBy(widgets, sectionOf).values()].flatMap(packed);
}

function packed(widgets: readonly DashboardWidget[]): DashboardWidget[] {
  const inOrder = widgets.toSorted(({ layout: a }, { layout: b }) => a.y - b.y || a.x - b.x);
  let x = 0;
  let y = 0;
  let rowHeight = 0;
  return inOrder.map((widget) => {
    const w = Math.min(Math.max(Math.round(widget.layout.w), SMALLEST), GRID_COLUMNS);
    const h = Math.max(Math.round(widget.layout.h), SMALLEST);
    if (x + w > GRID_COLUMNS) {
      y += rowHeight;
      x = 0;
      rowHeight = 0;
    }
    const layout = { ...widget.layout, x, y, w, h };
    x += w;
    rowHeight = Math.max(rowHeight, h);
    return { ...widget, layout };
  });
}
