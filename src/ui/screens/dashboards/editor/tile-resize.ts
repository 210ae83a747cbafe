import type { WidgetLayout } from '#shared/dashboards/definition';
import { GRID_COLUMNS } from '#shared/dashboards/widget-types';

import { type TileSize, withinLimits } from './layout-edits';

export type ResizeHandle = 'right' | 'bottom' | 'corner';

/** Between rows and between columns, in pixels, as in the styles. */
const GAP = 16;
const ROW = 75;
const NARROWEST_COLUMN = 30;

/** The size of a tile whose handle was dragged so far, in pixels, on a grid of that width. */
export function draggedSize(
  layout: WidgetLayout,
  handle: ResizeHandle,
  [dx, dy]: readonly [number, number],
  gridWidth: number,
): TileSize {
  const gaps = GAP * (GRID_COLUMNS - 1);
  const column = Math.max(NARROWEST_COLUMN, (gridWidth - gaps) / GRID_COLUMNS);
  const columns = handle === 'bottom' ? 0 : Math.round(dx / (column + GAP));
  const rows = handle === 'right' ? 0 : Math.round(dy / (ROW + GAP));
  return withinLimits({ w: layout.w + columns, h: layout.h + rows }, layout);
}
