import { createCanvas, loadImage } from '@napi-rs/canvas';

import type { PictureCalls } from '#shared/worker-calls/pictures';

import { createPngWriter } from './png-writer';

/**
 * Draws one row of tiles after the other. No canvas is as high as the longest pages, and none needs to
 * be: a PNG is written from top to bottom.
 */
export async function joinTiles({
  width,
  height,
  tiles,
}: PictureCalls['join']['input']): Promise<Uint8Array> {
  const png = createPngWriter(width, height);
  const rows = [...Map.groupBy(tiles, ({ y }) => y)].sort(([a], [b]) => a - b);
  for (const [position, [top, row]] of rows.entries()) {
    const bottom = rows[position + 1]?.[0] ?? height;
    const canvas = createCanvas(width, bottom - top);
    const context = canvas.getContext('2d');
    for (const { x, png: tile } of row) {
      context.drawImage(await loadImage(Buffer.from(tile)), x, 0);
    }
    await png.write(canvas.data());
  }
  return png.end();
}
