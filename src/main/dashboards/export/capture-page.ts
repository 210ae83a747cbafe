import type { PictureTile } from '#shared/picture-calls';

import type { DesktopWindow } from '../../../desktop/desktop';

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
  const tiles: PictureTile[] = [];
  for (let y = 0; y < height; y += step) {
    for (let x = 0; x < width; x += step) {
      const png = await window.capture({
        x,
        y,
        width: Math.min(step, width - x),
        height: Math.min(step, height - y),
        scale: density / ratio,
      });
      tiles.push({ x: x * density, y: y * density, png });
    }
  }
  return { width, height, density, tiles };
}
