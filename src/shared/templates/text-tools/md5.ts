/*
 * Computes the 16-byte MD5 digest of a message. Each padded block of 64 bytes passes through four
 * rounds of 16 steps, and the result is added to the state from before the block. Padding, reading
 * and output must all be little-endian, hence the `true` in three places.
 */
import { bytesOf, padded, rotateLeft } from '#shared/templates/text-tools/message-blocks';

/**
 * Storing into an Int32Array drops the fraction and wraps values from 2 ** 31 up into negative
 * ones with the same bits.
 */
const SINES = Int32Array.from({ length: 64 }, (_, i) => Math.abs(Math.sin(i + 1)) * 2 ** 32);

/** How the steps of a round mix the state, which word of the block they add, and their rotations. */
const ROUNDS = [
  {
    mix: (b: number, c: number, d: number) => (b & c) | (~b & d),
    word: (step: number) => step,
    rotations: Int8Array.of(7, 12, 17, 22),
  },
  {
    mix: (b: number, c: number, d: number) => (b & d) | (c & ~d),
    word: (step: number) => 5 * step + 1,
    rotations: Int8Array.of(5, 9, 14, 20),
  },
  {
    mix: (b: number, c: number, d: number) => b ^ c ^ d,
    word: (step: number) => 3 * step + 5,
    rotations: Int8Array.of(4, 11, 16, 23),
  },
  {
    mix: (b: number, c: number, d: number) => c ^ (b | ~d),
    word: (step: number) => 7 * step,
    rotations: Int8Array.of(6, 10, 15, 21),
  },
];

export function md5(message: Uint8Array): Uint8Array {
  const blocks = padded(message, 64, true);
  let [a, b, c, d] = [0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476];
  for (let block = 0; block < blocks.byteLength; block += 64) {
    const [a0, b0, c0, d0] = [a, b, c, d];
    let step = 0;
    for (const { mix, word, rotations } of ROUNDS) {
      for (const end = step + 16; step < end; step++) {
        // The step counts on across rounds: step 16 gives 5 * 16 + 1 = 81, and 81 % 16 is word 1.
        const value = blocks.getInt32(block + (word(step) % 16) * 4, true);
        const sum = (a + mix(b, c, d) + value + (SINES[step] ?? 0)) | 0;
        [a, d, c, b] = [d, c, b, b + rotateLeft(sum, rotations[step % 4] ?? 0)];
      }
    }
    [a, b, c, d] = [(a + a0) | 0, (b + b0) | 0, (c + c0) | 0, (d + d0) | 0];
  }
  return bytesOf([a, b, c, d], true);
}
