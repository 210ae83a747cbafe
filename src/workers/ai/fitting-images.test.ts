/*
 * Checks that only an image that is too large and can be drawn is changed.
 */
import { createCanvas, loadImage } from '@napi-rs/canvas';
import { expect, test } from 'vitest';

import { withFittingImages } from './fitting-images';

test('large photographs become smaller, and all else stays', async () => {
  const canvas = createCanvas(3000, 1500);
  const photograph = canvas.getContext('2d').createImageData(3000, 1500);
  // The fixed start gives the same noise in each run, and noise hardly compresses, so the PNG
  // surely exceeds the limit.
  let grain = 1;
  for (let at = 0; at < photograph.data.length; at++) {
    grain = (grain * 16_807) % 2_147_483_647;
    photograph.data[at] = grain % 256;
  }
  canvas.getContext('2d').putImageData(photograph, 0, 0);
  const dataBase64 = (await canvas.encode('png')).toString('base64');
  const small = { kind: 'image', mimeType: 'image/png', dataBase64: 'aW1n' } as const;
  // Long enough to be shrunk, but no image can be read from it, so it must come back unchanged.
  const unknown = { ...small, dataBase64: 'x'.repeat(1_500_000) };

  const [large, ...others] = await withFittingImages([{ ...small, dataBase64 }, small, unknown]);
  expect(others).toEqual([small, unknown]);
  expect(large?.mimeType).toBe('image/jpeg');
  expect(large?.dataBase64?.length).toBeLessThan(dataBase64.length / 2);
  const { width, height } = await loadImage(Buffer.from(large?.dataBase64 ?? '', 'base64'));
  // The scale is 2048 / 3000, which turns the height of 1500 into 1024.
  expect([width, height]).toEqual([2048, 1024]);
});
