/*
 * Redraws an image by running a script in a browser page through `runHidden`. The script travels
 * as text, so the image goes in as Base64 and comes back the same way, with the size it was drawn
 * at beside it.
 */
import type { DesktopSystem } from '../desktop';
import type { HostContext } from '../host-context';

/** Lets the browser draw the image anew: it knows the formats, and how to scale well. */
export function createImageRedrawing(context: HostContext): DesktopSystem['redrawImage'] {
  return async (image, format) => {
    const source = Buffer.from(image).toString('base64');
    const { data, ...size } = await context.runHidden<{
      data: string;
      width: number;
      height: number;
    }>(`(${redraw})(${JSON.stringify(source)}, ${JSON.stringify(format)})`);
    return { ...size, data: Buffer.from(data, 'base64') };
  };
}

/**
 * The scale is capped at 1, so an image is never enlarged: 4000 × 3000 within 1000 × 1000 gives
 * min(1, 0.25, 0.33) = 0.25, hence 1000 × 750. The lower bound of 1 keeps a very thin image from
 * rounding to a side of 0.
 */
const redraw = `async (source, { type, quality, maxWidth, maxHeight }) => {
  const bytes = Uint8Array.from(atob(source), (letter) => letter.charCodeAt(0));
  const image = await createImageBitmap(new Blob([bytes]));
  const scale = Math.min(1, maxWidth / image.width, maxHeight / image.height);
  const width = Math.max(1, Math.round(image.width * scale));
  const height = Math.max(1, Math.round(image.height * scale));
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, width, height);
  const drawn = await canvas.convertToBlob({ type, quality });
  const reader = new FileReader();
  const address = await new Promise((resolve, reject) => {
    reader.onload = () => resolve(reader.result);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(drawn);
  });
  return { data: address.slice(address.indexOf(',') + 1), width, height };
}`;
