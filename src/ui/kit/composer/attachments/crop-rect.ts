/** In pixels. */
export interface PixelSize {
  readonly width: number;
  readonly height: number;
}

export interface PixelRect extends PixelSize {
  readonly x: number;
  readonly y: number;
}

/** Turns a selection on an image as it is shown into pixels of the image itself. */
export function scaleCropRect(rect: PixelRect, shown: PixelSize, natural: PixelSize): PixelRect {
  // A side of zero would make the factor Infinity or NaN, so it is refused before the division.
  const sides = [shown.width, shown.height, natural.width, natural.height];
  if (sides.some((side) => side <= 0)) throw new Error('Image dimensions must be positive.');
  const [x, width] = scaleSpan(rect.x, rect.width, shown.width, natural.width);
  const [y, height] = scaleSpan(rect.y, rect.height, shown.height, natural.height);
  return { x, y, width, height };
}

function scaleSpan(
  start: number,
  length: number,
  shown: number,
  natural: number,
): [start: number, length: number] {
  const factor = natural / shown;
  const first = Math.max(0, Math.floor(start * factor));
  // Cuts the span at the far edge and keeps at least one pixel: start 90 and length 20 on 100
  // shown of 400 natural give first 360 and min(40, 80) = 40.
  return [first, Math.max(1, Math.min(natural - first, Math.round(length * factor)))];
}
