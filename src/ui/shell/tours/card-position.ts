import type { SpotlightRect } from '../../kit/tour/tour';
import type { TourStep } from '../../kit/tour/tours';

/** What the card's place is reckoned with, in pixels. */
export const CARD = { width: 380, height: 240 };
const MARGIN = 16;
const GAP = 12;

interface Size {
  readonly width: number;
  readonly height: number;
}

type Side = 'top' | 'bottom' | 'left' | 'right';

export interface CardPosition {
  readonly top: number;
  readonly left: number;
  readonly placement: Side | 'center';
}

/** The spotlight with some room around it. What lies beyond the window's upper left is cut off. */
export function holeAround(spotlight: SpotlightRect | null, padding = 8): SpotlightRect | null {
  if (!spotlight) return null;
  return {
    top: Math.max(0, spotlight.top - padding),
    left: Math.max(0, spotlight.left - padding),
    width: spotlight.width + 2 * padding,
    height: spotlight.height + 2 * padding,
  };
}

/** Puts the card beside the hole, or in the middle of the window when there is none. */
export function placeCard(
  hole: SpotlightRect | null,
  window: Size,
  wanted: NonNullable<TourStep['placement']> = 'auto',
): CardPosition {
  const middle = {
    top: (window.height - CARD.height) / 2,
    left: (window.width - CARD.width) / 2,
  };
  if (!hole || hole.width === 0 || hole.height === 0) {
    return { ...within(window, middle), placement: 'center' };
  }
  const placement = wanted === 'auto' ? firstSideWithRoom(hole, window) : wanted;
  const besideTop = hole.top + hole.height / 2 - CARD.height / 2;
  const besideLeft = hole.left + hole.width / 2 - CARD.width / 2;
  const places = {
    bottom: { top: hole.top + hole.height + GAP, left: besideLeft },
    top: { top: hole.top - CARD.height - GAP, left: besideLeft },
    right: { top: besideTop, left: hole.left + hole.width + GAP },
    left: { top: besideTop, left: hole.left - CARD.width - GAP },
  };
  return { ...within(window, places[placement]), placement };
}

/** The first side where the card fits. */
function firstSideWithRoom(hole: SpotlightRect, window: Size): Side {
  const height = CARD.height + GAP + MARGIN;
  const width = CARD.width + GAP + MARGIN;
  if (window.height - hole.top - hole.height >= height) return 'bottom';
  if (window.width - hole.left - hole.width >= width) return 'right';
  if (hole.top >= height) return 'top';
  if (hole.left >= width) return 'left';
  return 'bottom';
}

function within(window: Size, { top, left }: { top: number; left: number }) {
  return {
    top: Math.max(MARGIN, Math.min(top, window.height - CARD.height - MARGIN)),
    left: Math.max(MARGIN, Math.min(left, window.width - CARD.width - MARGIN)),
  };
}
