/** The checksum that a build capsule carries, over all its other members in their order. */
export function capsuleChecksum(capsule: object): string {
  const content = Object.entries(capsule).filter(([name]) => name !== 'integrityChecksum');
  return computeDeterministicHash(JSON.stringify(Object.fromEntries(content)));
}

/**
 * The hash cyrb53 with seed 0, in 16 hexadecimal digits. It detects damage, and proves nothing about
 * who wrote the text.
 */
export function computeDeterministicHash(text: string): string {
  let h1 = 0xdeadbeef;
  let h2 = 0x41c6ce57;
  for (let index = 0; index < text.length; index++) {
    const unit = text.charCodeAt(index);
    h1 = Math.imul(h1 ^ unit, 2_654_435_761);
    h2 = Math.imul(h2 ^ unit, 1_597_334_677);
  }
  h1 = Math.imul(h1 ^ (h1 >>> 16), 2_246_822_507) ^ Math.imul(h2 ^ (h2 >>> 13), 3_266_489_909);
  h2 = Math.imul(h2 ^ (h2 >>> 16), 2_246_822_507) ^ Math.imul(h1 ^ (h1 >>> 13), 3_266_489_909);
  const value = (h2 & 0x1fffff) * 2 ** 32 + (h1 >>> 0);
  return value.toString(16).padStart(16, '0');
}
