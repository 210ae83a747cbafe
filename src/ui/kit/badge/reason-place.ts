const MARGIN = 12;
const GAP = 8;
const WIDEST = 464;
/** The height to expect before the popover is drawn. */
const HEIGHT = 260;
const HALF_ARROW = 5;

export interface ReasonPlace {
  readonly left: number;
  readonly width: number;
  /** Where the arrow begins, from the left edge. */
  readonly arrow: number;
  readonly isAbove: boolean;
  readonly gap: number;
}

/** Where the reason of a badge shows: under its middle, or over it when there is more room. */
export function reasonPlace(
  badge: Pick<DOMRect, 'left' | 'width' | 'top' | 'bottom'>,
  view: { readonly width: number; readonly height: number },
): ReasonPlace {
  const middle = badge.left + badge.width / 2;
  const width = Math.min(WIDEST, view.width - 2 * MARGIN);
  const left = within(middle - width / 2, MARGIN, view.width - MARGIN - width);
  return {
    left,
    width,
    arrow: within(middle - left - HALF_ARROW, 14, width - 24),
    isAbove: view.height - badge.bottom - GAP < HEIGHT && badge.top > HEIGHT,
    gap: GAP,
  };
}

function within(value: number, lowest: number, highest: number): number {
  return Math.max(lowest, Math.min(highest, value));
}
