/** The text itself, or else the first of "text2", "text3" and so on that nobody has. */
export function freeName(text: string, isTaken: (name: string) => boolean, separator = ''): string {
  if (!isTaken(text)) return text;
  const stem = text.replace(/ ?\d+$/, '');
  // "report2" goes on with "report3" when it stands beside a "report".
  const base = stem && stem !== text && isTaken(stem) ? stem : text;
  let number = 2;
  while (isTaken(`${base}${separator}${number}`)) number++;
  return `${base}${separator}${number}`;
}
