/**
 * How much of each text there is room for: each has its own part, and may use what others leave of
 * theirs.
 */
export function sharesOfRoom(lengths: readonly number[], room: number): number[] {
  const each = Math.floor(room / lengths.length);
  const own = lengths.map((length) => Math.min(length, each));
  let spare = own.reduce((left, length) => left - length, room);
  return own.map((share, index) => {
    const more = Math.min((lengths[index] ?? 0) - share, spare);
    spare -= more;
    return share + more;
  });
}
