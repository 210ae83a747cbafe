/*
 * Turns the tiles of a captured page into one file: a PNG joined in a worker, or a PDF printed
 * from HTML. Tile positions count picture pixels, while the page's width and height count CSS
 * pixels, and density converts between the two.
 */
import type { PictureCalls } from '#shared/worker-calls/pictures';

import { desktop } from '../../../desktop/desktop';
import { WorkThread } from '../../workers/work-thread';
import type { CapturedPage } from './capture-page';

const TIMEOUT_MS = 3 * 60_000;

/** The page as one PNG. */
export async function joinTiles({
  width,
  height,
  density,
  tiles,
}: CapturedPage): Promise<Uint8Array> {
  const thread = new WorkThread<PictureCalls>('pictures');
  const size = { width: width * density, height: height * density };
  try {
    // The await matters: without it, finally would end the thread while it still joins the tiles.
    return await thread.call('join', { ...size, tiles }, { timeoutMs: TIMEOUT_MS });
  } finally {
    thread.end();
  }
}

/** The page as a PDF that has one page, of just its size. */
export function printTiles({ width, height, density, tiles }: CapturedPage): Promise<Uint8Array> {
  // Data URLs put the pictures into the HTML itself, so that printing has no files to load.
  const images = tiles.map(({ x, y, png }) => {
    const source = `data:image/png;base64,${Buffer.from(png).toString('base64')}`;
    return `<img src="${source}" style="left: ${x}px; top: ${y}px">`;
  });
  return desktop().system.printToPdf(`<!doctype html>
<style>
  @page { size: ${width}px ${height}px; margin: 0 }
  body { width: ${width}px; height: ${height}px; margin: 0; overflow: hidden }
  div { position: relative; zoom: ${1 / density} }
  img { position: absolute }
</style>
<div>${images.join('\n')}</div>`);
}
