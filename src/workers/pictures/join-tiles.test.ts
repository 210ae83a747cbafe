/*
 * Joins six tiles of plain colors into one picture and reads pixels back from the decoded result.
 * The tiles have uneven sizes, so a wrong offset or row height shows up as a wrong color.
 */
import { createCanvas, loadImage } from '@napi-rs/canvas';
import { expect, it } from 'vitest';

import { joinTiles } from './join-tiles';

it('puts the parts of a picture together, each pixel in its place', async () => {
  const colors = ['#ff0000', '#00ff00', '#0000ff', '#ffff00', '#123456', '#ffffff'];
  // Goes down the columns, so the tiles of one row are not neighbours in the input and have to be
  // grouped.
  const places = [0, 20].flatMap((x) => [0, 30, 60].map((y) => ({ x, y })));
  const tiles = places.map(({ x, y }, position) => {
    const canvas = createCanvas(x === 0 ? 20 : 5, y === 60 ? 7 : 30);
    const context = canvas.getContext('2d');
    context.fillStyle = colors[position] ?? '';
    context.fillRect(0, 0, 100, 100);
    return { x, y, png: canvas.toBuffer('image/png') };
  });
  const image = await loadImage(Buffer.from(await joinTiles({ width: 25, height: 67, tiles })));
  expect([image.width, image.height]).toEqual([25, 67]);
  const canvas = createCanvas(25, 67);
  const context = canvas.getContext('2d');
  context.drawImage(image, 0, 0);
  const colorAt = (x: number, y: number) =>
    `#${Buffer.from(context.getImageData(x, y, 1, 1).data.subarray(0, 3)).toString('hex')}`;
  // The second point, 4 and 6 further on, is the last pixel of the smallest tile, 5 by 7.
  expect(places.map(({ x, y }) => [colorAt(x, y), colorAt(x + 4, y + 6)])).toEqual(
    colors.map((color) => [color, color]),
  );
});
