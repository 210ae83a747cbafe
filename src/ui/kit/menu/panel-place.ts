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
