import type { ConnectedPosition } from '@angular/cdk/overlay';

/** A side of the trigger, and the edge that trigger and panel share. */
export type PanelCorner = 'below-start' | 'below-end' | 'above-start' | 'above-end';

/** Where a panel may stand, the best place first, and how large it may be, in pixels. */
export interface PanelPlace {
  readonly positions: ConnectedPosition[];
  /** Keeps to the first position, even where the panel leaves the window. */
  readonly isFinal?: boolean;
  readonly width?: number;
  readonly minWidth?: number;
  readonly maxHeight?: number;
}

export function positionsAt(gap: number, corners: readonly PanelCorner[]): ConnectedPosition[] {
  return corners.map((corner) => {
    const isBelow = corner.startsWith('below');
    const edge = corner.endsWith('start') ? 'start' : 'end';
    return {
      originX: edge,
      overlayX: edge,
      originY: isBelow ? 'bottom' : 'top',
      overlayY: isBelow ? 'top' : 'bottom',
      offsetY: isBelow ? gap : -gap,
    };
  });
}

/** A part of the window, in pixels. */
export type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

/** Between a menu and the button that it belongs to. */
const MENU_GAP = 4;

/**
 * Around a box, never over it: whoever clicks there a second time must hit none of the entries. The
 * box may be anywhere; the panel's trigger is where positions are counted from.
 */
export function positionsAround(box: Box, trigger: Box): ConnectedPosition[] {
  const left = box.left - trigger.left;
  const right = box.right - trigger.left;
  const top = box.top - trigger.top;
  const bottom = box.bottom - trigger.top;
  const isPoint = left === right;
  const gap = isPoint ? 0 : MENU_GAP;
  const edges = [
    { overlayX: 'end', offsetX: right },
    { overlayX: 'start', offsetX: left },
  ] as const;
  const sides = [
    { overlayY: 'top', offsetY: bottom + gap },
    { overlayY: 'bottom', offsetY: top - gap },
  ] as const;
  // Where neither side has room for the whole menu, it stands beside the box.
  const beside = [
    { overlayX: 'end', offsetX: left - gap, overlayY: 'top', offsetY: top },
    { overlayX: 'end', offsetX: left - gap, overlayY: 'bottom', offsetY: bottom },
    { overlayX: 'start', offsetX: right + gap, overlayY: 'top', offsetY: top },
    { overlayX: 'start', offsetX: right + gap, overlayY: 'bottom', offsetY: bottom },
  ] as const;
  const below = (isPoint ? edges.toReversed() : edges).flatMap((edge) =>
    sides.map((side) => ({ ...edge, ...side })),
  );
  return [...below, ...beside].map((place) => ({ originX: 'start', originY: 'top', ...place }));
}
