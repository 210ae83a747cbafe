/** What follows the first comma, or the whole text. */
export function stripDataUrlPrefix(text: string): string {
  return text.slice(text.indexOf(',') + 1);
}

/** The number of bytes in a base64 text or data URL. */
export function base64DecodedSize(text: string): number {
  const { length } = stripDataUrlPrefix(text);
  const padding = text.endsWith('==') ? 2 : text.endsWith('=') ? 1 : 0;
  return Math.max(0, Math.floor((length * 3) / 4) - padding);
}
