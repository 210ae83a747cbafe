/*
 * Computes SHA-256 and SHA-512 digests. When the module loads, it finds 80 primes and derives two
 * tables from their roots, which both functions read and must not change. Each function pads the
 * message, extends every block to a longer list of words, mixes these into the state step by step,
 * and adds the state from before the block.
 */
import { bytesOf, padded } from '#shared/templates/text-tools/message-blocks';

/**
 * SHA-256 and SHA-512. Their constants are the bits behind the point of roots of the first primes,
 * 64 of them each; SHA-256 takes the first half. A word of SHA-512 is a pair of 32-bit numbers here,
 * since long integers take twenty times as long.
 */

const PRIMES: bigint[] = [];
// Trial division by the primes found so far; a number that none of them divides is the next prime.
for (let number = 2n; PRIMES.length < 80; number++) {
  if (PRIMES.every((prime) => number % prime !== 0n)) PRIMES.push(number);
}

/**
 * Cube roots give the constants of the steps, and square roots of the first eight primes the
 * starting state.
 */
const CONSTANTS = rootFractions(PRIMES, 3n);
const START = rootFractions(PRIMES.slice(0, 8), 2n);

function rootFractions(numbers: readonly bigint[], degree: bigint): DataView {
  const fractions = new DataView(new ArrayBuffer(numbers.length * 8));
  numbers.forEach((number, index) => {
    // Shifting by 64 bits per degree gives the whole-number root 64 bits behind the point. For the
    // square root of 2 that is 1.414… * 2 ** 64.
    const scaled = number << (64n * degree);
    // Newton's method comes down to the root and then stops.
    let root = 1n << 80n;
    // The start has to lie above the root, since the loop ends at the first step that does not go
    // down. The largest root needed here is below 2 ** 67.
    let next = root;
    do {
      root = next;
      next = ((degree - 1n) * root + scaled / root ** (degree - 1n)) / degree;
    } while (next < root);
    // Keeping the low 64 bits drops the whole part: 1.414… leaves 0.414….
    fractions.setBigUint64(index * 8, BigInt.asUintN(64, root));
  });
  return fractions;
}

export function sha256(message: Uint8Array): Uint8Array {
  const blocks = padded(message, 64);
  const words = new DataView(new ArrayBuffer(64 * 4));
  // Entries are 8 bytes apart, and reading 4 bytes of each takes its upper half.
  let state = Array.from({ length: 8 }, (_, index) => START.getInt32(index * 8));
  for (let block = 0; block < blocks.byteLength; block += 64) {
    let [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0, h = 0] = state;
    for (let step = 0; step < 64; step++) {
      const at = step * 4;
      if (step < 16) {
        words.setInt32(at, blocks.getInt32(block + at));
      } else {
        // Offsets are in bytes: 60 back is 15 words, 8 back is 2 words.
        const x = words.getInt32(at - 60);
        const y = words.getInt32(at - 8);
        const mixed =
          (rotate(x, x, 7) ^ rotate(x, x, 18) ^ (x >>> 3)) +
          (rotate(y, y, 17) ^ rotate(y, y, 19) ^ (y >>> 10));
        // setInt32 keeps the low 32 bits of the sum, so no `| 0` is needed.
        words.setInt32(at, words.getInt32(at - 64) + words.getInt32(at - 28) + mixed);
      }
      const first =
        (h +
          (rotate(e, e, 6) ^ rotate(e, e, 11) ^ rotate(e, e, 25)) +
          ((e & f) ^ (~e & g)) +
          CONSTANTS.getInt32(step * 8) +
          words.getInt32(at)) |
        0;
      const second =
        (rotate(a, a, 2) ^ rotate(a, a, 13) ^ rotate(a, a, 22)) + ((a & b) ^ (a & c) ^ (b & c));
      [h, g, f, e, d, c, b, a] = [g, f, e, (d + first) | 0, c, b, a, (first + second) | 0];
    }
    const mixed = [a, b, c, d, e, f, g, h];
    state = state.map((word, index) => (word + (mixed[index] ?? 0)) | 0);
  }
  return bytesOf(state);
}

/** The first half of a pair that is rotated to the right. The second half is `rotate(low, high)`. */
function rotate(high: number, low: number, bits: number): number {
  // From 32 bits on the halves change places: 41 takes `low >>> 9` and `high << 23`. Neither 0 nor
  // 32 will do for `bits`, because JavaScript takes a shift by 32 as one by 0.
  return bits < 32
    ? (high >>> bits) | (low << (32 - bits))
    : (low >>> (bits - 32)) | (high << (64 - bits));
}

/** Three rotations of a pair, combined. */
function mix(high: number, low: number, a: number, b: number, c: number): number {
  return rotate(high, low, a) ^ rotate(high, low, b) ^ rotate(high, low, c);
}

/** What a sum of second halves carries into the first ones. Its terms have lost their signs. */
const carry = (sum: number) => Math.floor(sum / 2 ** 32);

export function sha512(message: Uint8Array): Uint8Array {
  const blocks = padded(message, 128);
  const words = new DataView(new ArrayBuffer(80 * 8));
  // Even indexes hold first halves and odd ones second halves, an order that the unpacking and the
  // final sum depend on.
  let state = Array.from({ length: 16 }, (_, index) => START.getInt32(index * 4));
  for (let block = 0; block < blocks.byteLength; block += 128) {
    let [ah = 0, al = 0, bh = 0, bl = 0, ch = 0, cl = 0, dh = 0, dl = 0] = state;
    let [eh = 0, el = 0, fh = 0, fl = 0, gh = 0, gl = 0, hh = 0, hl = 0] = state.slice(8);
    // Counts bytes, 8 for each of 80 steps, so one offset fits both the words and the constants.
    for (let at = 0; at < 640; at += 8) {
      if (at < 128) {
        words.setBigInt64(at, blocks.getBigInt64(block + at));
      } else {
        const xh = words.getInt32(at - 120);
        const xl = words.getInt32(at - 116);
        const yh = words.getInt32(at - 16);
        const yl = words.getInt32(at - 12);
        // The last number of each mix stands for a shift, not a rotation. In the second half both
        // give the same bits; in the first, zeros must move in, so `high` uses `>>>` there.
        const low =
          words.getUint32(at - 124) +
          words.getUint32(at - 52) +
          (mix(xl, xh, 1, 8, 7) >>> 0) +
          (mix(yl, yh, 19, 61, 6) >>> 0);
        const high =
          words.getInt32(at - 128) +
          words.getInt32(at - 56) +
          (rotate(xh, xl, 1) ^ rotate(xh, xl, 8) ^ (xh >>> 7)) +
          (rotate(yh, yl, 19) ^ rotate(yh, yl, 61) ^ (yh >>> 6));
        words.setInt32(at, high + carry(low));
        words.setInt32(at + 4, low);
      }
      // Each term is made unsigned so that carry counts whole overflows: -1 becomes 4294967295,
      // and adding 1 carries 1.
      const firstLow =
        (hl >>> 0) +
        (mix(el, eh, 14, 18, 41) >>> 0) +
        (((el & fl) ^ (~el & gl)) >>> 0) +
        CONSTANTS.getUint32(at + 4) +
        words.getUint32(at + 4);
      const first =
        hh +
        mix(eh, el, 14, 18, 41) +
        ((eh & fh) ^ (~eh & gh)) +
        CONSTANTS.getInt32(at) +
        words.getInt32(at) +
        carry(firstLow);
      // The overflow of firstLow is already in `first`, so it is cut off here; otherwise it would
      // be carried twice.
      const secondLow =
        (firstLow >>> 0) +
        (mix(al, ah, 28, 34, 39) >>> 0) +
        (((al & bl) ^ (al & cl) ^ (bl & cl)) >>> 0);
      const second =
        first + mix(ah, al, 28, 34, 39) + ((ah & bh) ^ (ah & ch) ^ (bh & ch)) + carry(secondLow);
      const fourthLow = (dl >>> 0) + (firstLow >>> 0);
      // Must come before the line that moves `ch` into `dh`, as `eh` needs the old `dh`.
      [hh, gh, fh, eh] = [gh, fh, eh, (dh + first + carry(fourthLow)) | 0];
      [hl, gl, fl, el] = [gl, fl, el, fourthLow | 0];
      [dh, ch, bh, ah] = [ch, bh, ah, second | 0];
      [dl, cl, bl, al] = [cl, bl, al, secondLow | 0];
    }
    const mixed = [ah, al, bh, bl, ch, cl, dh, dl, eh, el, fh, fl, gh, gl, hh, hl];
    state = state.map((word, index) => {
      // The index of the pair's second half: 4 and 5 both give 5. Its sum yields the carry for the
      // first half.
      const low = index % 2 === 0 ? index + 1 : index;
      const sum = ((state[low] ?? 0) >>> 0) + ((mixed[low] ?? 0) >>> 0);
      return index === low ? sum | 0 : (word + (mixed[index] ?? 0) + carry(sum)) | 0;
    });
  }
  return bytesOf(state);
}
