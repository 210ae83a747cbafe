/** Small pictures of designs, drawn as SVG. */

const WIDTH = 320;
const HEIGHT = 180;

/** A picture as the address of an image. */
export const thumb = (...shapes: readonly string[]): string =>
  `data:image/svg+xml;utf8,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${WIDTH} ${HEIGHT}">${shapes.join('')}</svg>`,
  )}`;

export const box = (x: number, y: number, w: number, h: number, fill: string, r = 3): string =>
  `<rect x="${x}" y="${y}" width="${w}" height="${h}" rx="${r}" fill="${fill}"/>`;

/** A line of text, or anything else that is round at its ends. */
export const bar = (x: number, y: number, w: number, h: number, fill: string): string =>
  box(x, y, w, h, fill, Math.min(3, h / 2));

export const circle = (x: number, y: number, r: number, fill: string): string =>
  `<circle cx="${x}" cy="${y}" r="${r}" fill="${fill}"/>`;

/** The whole picture in the colour of the page. */
export const page = (fill: string): string => box(0, 0, WIDTH, HEIGHT, fill, 0);
