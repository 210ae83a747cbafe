/**
 * Which of two versions is older: -1 for the first, 1 for the second, 0 when they are the same. What
 * comes before a release ("2.0.0-rc.1") is older than it, and missing parts count as 0.
 */
export function compareVersions(one: string, other: string): -1 | 0 | 1 {
  const [a, b] = [parse(one), parse(other)];
  const released = comparePieces(a.numbers, b.numbers, '0');
  if (released !== 0 || a.early === b.early) return released;
  if (!a.early || !b.early) return a.early ? -1 : 1;
  return comparePieces(a.early.split('.'), b.early.split('.'), '');
}

function parse(version: string) {
  const [, numbers = '', early = ''] = /^([^-+]*)(?:-([^+]*))?/.exec(version.trim()) ?? [];
  return {
    numbers: numbers.split('.').map((part) => (/^\d+$/.test(part) ? part : '0')),
    early,
  };
}

function comparePieces(one: string[], other: string[], missing: string): -1 | 0 | 1 {
  for (let index = 0; index < Math.max(one.length, other.length); index++) {
    const [a, b] = [one[index] ?? missing, other[index] ?? missing];
    const [isNumber, isOtherNumber] = [a, b].map((piece) => /^\d+$/.test(piece));
    // A number comes before a word, and nothing before both.
    const difference =
      isNumber && isOtherNumber
        ? Number(a) - Number(b)
        : Number(a !== '') - Number(b !== '') ||
          Number(isOtherNumber) - Number(isNumber) ||
          (a < b ? -1 : Number(a > b));
    if (difference !== 0) return difference < 0 ? -1 : 1;
  }
  return 0;
}
