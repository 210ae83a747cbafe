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

/** The widgets of a row are as high as the highest: shorter ones would leave holes. */
function packed(widgets: readonly DashboardWidget[]): DashboardWidget[] {
  const inOrder = widgets.toSorted(({ layout: a }, { layout: b }) => a.y - b.y || a.x - b.x);
  const rows: DashboardWidget[][] = [];
  let x = GRID_COLUMNS;
  for (const widget of inOrder) {
    const w = Math.min(Math.max(Math.round(widget.layout.w), SMALLEST), GRID_COLUMNS);
    if (x + w > GRID_COLUMNS) {
      rows.push([]);
      x = 0;
    }
    rows.at(-1)?.push({ ...widget, layout: { ...widget.layout, x, w } });
    x += w;
  }
  let y = 0;
  return rows.flatMap((row) => {
    const h = Math.max(SMALLEST, ...row.map(({ layout }) => Math.round(layout.h)));
    const placed = row.map((widget) => ({ ...widget, layout: { ...widget.layout, y, h } }));
    y += h;
    return placed;
  });
}
