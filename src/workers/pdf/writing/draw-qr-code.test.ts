/*
 * Draws one code as PNG and as SVG, then checks the width in the PNG and the dark colour in the
 * SVG.
 */
import { expect, test } from 'vitest';

import { drawQrCode } from './draw-qr-code';

test('draws a code in its width and colours', async () => {
  const code = {
    data: 'https://example.com',
    width: 500,
    margin: 0,
    darkColor: '#123456',
    lightColor: '#fff',
  };
  const png = await drawQrCode({ ...code, format: 'png' });
  // The width stands in the head of the picture.
  expect(Buffer.from(png.split(',')[1] ?? '', 'base64').readUInt32BE(16)).toBe(500);
  // `[^]` matches line breaks too.
  expect(await drawQrCode({ ...code, format: 'svg' })).toMatch(/^<svg [^]*#123456/);
});
