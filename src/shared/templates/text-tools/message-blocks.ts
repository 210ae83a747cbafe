/** What all hash functions share: the message in blocks, and a digest made of 32-bit words. */

export function rotateLeft(word: number, bits: number): number {
  return (word << bits) | (word >>> (32 - bits));
}

/** The message with a closing bit and its length in bits, filled up to whole blocks. */
export function padded(message: Uint8Array, blockSize: number, littleEndian = false): DataView {
  const lengthSize = blockSize / 8;
  const blocks = Math.ceil((message.length + 1 + lengthSize) / blockSize);
  const bytes = new Uint8Array(blocks * blockSize);
  bytes.set(message);
  bytes[message.length] = 0x80;
  const view = new DataView(bytes.buffer);
  view.setBigUint64(bytes.length - 8, BigInt(message.length) * 8n, littleEndian);
  return view;
}

export function bytesOf(words: readonly number[], littleEndian = false): Uint8Array {
  const view = new DataView(new ArrayBuffer(words.length * 4));
  words.forEach((word, index) => view.setInt32(index * 4, word, littleEndian));
  return new Uint8Array(view.buffer);
}
