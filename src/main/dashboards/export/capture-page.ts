import type { PictureTile } from '#shared/worker-calls/pictures';

import type { DesktopWindow, PagePart } from '../../../desktop/desktop';

/** In CSS pixels. */
export interface PageSize {
  readonly width: number;
  readonly height: number;
}

/** A whole page in pictures that lie side by side. */
export interface CapturedPage extends PageSize {
  /** Pixels of the pictures to a CSS pixel: a whole number, so that no picture ends within one. */
  readonly density: number;
  /** Their places are in pixels of the pictures. */
  readonly tiles: readonly PictureTile[];
}

/** Texts stay sharp in print. */
const SMALLEST_DENSITY = 2;
/** Graphics cards draw no more at once: what lies beyond repeats what came before. */
const LARGEST_TILE = 4000;

export async function capturePage(
  window: DesktopWindow,
  { width, height }: PageSize,
): Promise<CapturedPage> {
  const ratio = await window.run<number>('devicePixelRatio');
  const density = Math.max(Math.ceil(ratio), SMALLEST_DENSITY);
  const step = Math.floor(LARGEST_TILE / density);
  const parts: PagePart[] = [];
  for (let y = 0; y < height; y += step) {
    for (let x = 0; x < width; x += step) {
      const [partWidth, partHeight] = [Math.min(step, width - x), Math.min(step, height - y)];
      parts.push({ x, y, width: partWidth, height: partHeight, scale: density / ratio });
    }
  }
  const pictures = await window.captureParts({ width, height }, parts);
  const tiles = parts.flatMap(({ x, y }, position) => {
    const png = pictures[position];
    return png ? [{ x: x * density, y: y * density, png }] : [];
  });
  return { width, height, density, tiles };
}
