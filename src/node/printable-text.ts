import { stripVTControlCharacters } from 'node:util';

/**
 * A text without the colours of a terminal and without the characters that no office document may
 * hold: one of them, and the file would not open.
 */
export function printableText(text: string): string {
  return stripVTControlCharacters(text)
    .replace(/(?![\t\r\n])\p{Cc}|[\ufffe\uffff]/gu, '')
    .toWellFormed();
}
