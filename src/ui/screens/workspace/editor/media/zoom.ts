/** The factors that a picture is shown in. */
const STEPS = [0.1, 0.25, 0.5, 0.75, 1, 1.5, 2, 3, 4, 6, 8];
/** Factors that differ by less are the same. */
const TOLERANCE = 0.001;
/** On each side of the picture, in pixels. */
const MARGIN = 12;

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** The next factor above or below; the same one at either end. */
export function nextZoom(zoom: number, direction: 1 | -1): number {
  const next =
    direction === 1
      ? STEPS.find((step) => step > zoom + TOLERANCE)
      : STEPS.findLast((step) => step < zoom - TOLERANCE);
  return next ?? zoom;
}

/** The factor in which the whole picture is in view. It is never enlarged. */
export function fittingZoom(picture: Size | undefined, room: Size | undefined): number {
  if (!picture?.width || !picture.height || !room) return 1;
  const across = (room.width - 2 * MARGIN) / picture.width;
  const down = (room.height - 2 * MARGIN) / picture.height;
  return Math.min(1, across, down);
}
