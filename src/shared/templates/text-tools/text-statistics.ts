/** Counts of a text, and the text in capitals and in small letters, a line each. */
export function textStatistics(text: string): string {
  const words = text.trim() ? text.trim().split(/\s+/) : [];
  const lines = text ? text.split(/\r\n|\r|\n/) : [];
  return [
    `Characters: ${text.length}`,
    `Characters (no spaces): ${text.replace(/\s+/g, '').length}`,
    `Words: ${words.length}`,
    `Lines: ${lines.length}`,
    `Uppercase: ${text.toUpperCase()}`,
    `Lowercase: ${text.toLowerCase()}`,
  ].join('\n');
}
