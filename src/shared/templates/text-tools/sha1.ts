/*
 * Computes the 20-byte SHA-1 digest of a message. Each padded block of 64 bytes is spread over 80
 * words, which four rounds of 20 steps mix into five state words; these are then added to the
 * state from before the block. Numbers are read and written big-endian, the default of DataView.
 */
import { bytesOf, padded, rotateLeft } from '#shared/templates/text-tools/message-blocks';

const ROUNDS = [
  { mix: (b: number, c: number, d: number) => (b & c) | (~b & d), constant: 0x5a827999 },
  { mix: (b: number, c: number, d: number) => b ^ c ^ d, constant: 0x6ed9eba1 },
  { mix: (b: number, c: number, d: number) => (b & c) | (b & d) | (c & d), constant: 0x8f1bbcdc },
  { mix: (b: number, c: number, d: number) => b ^ c ^ d, constant: 0xca62c1d6 },
];

export function sha1(message: Uint8Array): Uint8Array {
  const blocks = padded(message, 64);
  // One buffer serves all blocks: each step writes its word before a later step reads it back.
  const words = new DataView(new ArrayBuffer(80 * 4));
  let [a, b, c, d, e] = [0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476, 0xc3d2e1f0];
  for (let block = 0; block < blocks.byteLength; block += 64) {
    const [a0, b0, c0, d0, e0] = [a, b, c, d, e];
    let step = 0;
    for (const { mix, constant } of ROUNDS) {
      for (const end = step + 20; step < end; step++) {
        const earlier = (distance: number) => words.getInt32((step - distance) * 4);
        const word =
          step < 16
            ? blocks.getInt32(block + step * 4)
            : rotateLeft(earlier(3) ^ earlier(8) ^ earlier(14) ^ earlier(16), 1);
        words.setInt32(step * 4, word);
        // The plain sum stays far below 2 ** 53 and so is exact until `| 0` cuts it to 32 bits.
        const sum = (rotateLeft(a, 5) + mix(b, c, d) + e + constant + word) | 0;
        [e, d, c, b, a] = [d, c, rotateLeft(b, 30), a, sum];
      }
    }
    [a, b, c, d, e] = [(a + a0) | 0, (b + b0) | 0, (c + c0) | 0, (d + d0) | 0, (e + e0) | 0];
  }
  return bytesOf([a, b, c, d, e]);
}
