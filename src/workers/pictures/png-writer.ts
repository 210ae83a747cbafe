import { once } from 'node:events';
import { crc32, createDeflate } from 'node:zlib';

const SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex');
const BYTES_PER_PIXEL = 4;
/** Each line is stored as its difference from the one above, which is small in drawings. */
const UP = 2;

/** Writes a PNG of any size, as many lines at a time as its caller has. */
export function createPngWriter(width: number, height: number) {
  const lineLength = width * BYTES_PER_PIXEL;
  const deflate = createDeflate();
  const packed: Buffer[] = [];
  deflate.on('data', (chunk: Buffer) => void packed.push(chunk));
  let above: Uint8Array = new Uint8Array(lineLength);

  return {
    /** Takes whole lines of pixels, each as red, green, blue and opacity. */
    async write(pixels: Uint8Array): Promise<void> {
      const lines = pixels.length / lineLength;
      const filtered = Buffer.allocUnsafe(pixels.length + lines);
      let at = 0;
      for (let line = 0; line < lines; line++) {
        const current = pixels.subarray(line * lineLength, (line + 1) * lineLength);
        filtered[at++] = UP;
        for (let byte = 0; byte < lineLength; byte++) {
          filtered[at++] = (current[byte] ?? 0) - (above[byte] ?? 0);
        }
        above = current;
      }
      if (!deflate.write(filtered)) await once(deflate, 'drain');
    },

    async end(): Promise<Uint8Array> {
      deflate.end();
      await once(deflate, 'end');
      const header = Buffer.alloc(13);
      header.writeUInt32BE(width, 0);
      header.writeUInt32BE(height, 4);
      // Eight bits for each of the four values of a pixel.
      header.set([8, 6], 8);
      return Buffer.concat([
        SIGNATURE,
        chunk('IHDR', header),
        ...packed.map((data) => chunk('IDAT', data)),
        chunk('IEND', Buffer.alloc(0)),
      ]);
    },
  };
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  const framed = Buffer.alloc(body.length + 8);
  framed.writeUInt32BE(data.length, 0);
  body.copy(framed, 4);
  framed.writeUInt32BE(crc32(body), body.length + 4);
  return framed;
}
