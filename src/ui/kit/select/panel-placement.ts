import { type PanelPlace, positionsAt } from '../menu/panel-place';

const POSITIONS_BELOW = positionsAt(4, ['below-start', 'below-end']);
const POSITIONS_ABOVE = positionsAt(4, ['above-start', 'above-end']);

/** Kept free between the panel and the edge of the window, the gap to the trigger included. */
const FREE = 14;
/** A panel lower than this opens upward, if there is more room above. */
const USABLE = 96;

/** Where the options open. Without a `maxHeight` there is no limit but the window. */
export function panelPlacement(
  trigger: Pick<DOMRect, 'top' | 'bottom'>,
  windowHeight: number,
): Pick<PanelPlace, 'positions' | 'maxHeight'> {
  const below = Math.floor(windowHeight - trigger.bottom - FREE);
  const above = Math.floor(trigger.top - FREE);
  const opensUp = below < USABLE && above > below;
  const room = opensUp ? Math.min(240, above) : Math.min(336, below);
  return {
    positions: opensUp ? POSITIONS_ABOVE : POSITIONS_BELOW,
    ...(room > 0 && { maxHeight: room }),
  };
}
