/** "1 file", "1,200 files", "2 entries" */
export function counted(count: number, noun: string): string {
  // Prepares the ending only: "entry" gives "entrie" and "branch" gives "branche"; the s follows
  // below.
  const several = noun.replace(/(?<![aeiou])y$/, 'ie').replace(/(?<=s|x|ch|sh)$/, 'e');
  return `${count.toLocaleString('en')} ${count === 1 ? noun : `${several}s`}`;
}
