const ESCAPE = '\u001b';
const BELL = '\u0007';

/** What a program tells its terminal: colours and places, titles and links, and the rest. */
const TERMINAL_ORDERS = new RegExp(
  [
    String.raw`${ESCAPE}\[[\d:;<=>?]*[ -/]*[@-~]`,
    String.raw`${ESCAPE}\][^${BELL}${ESCAPE}]*(?:${BELL}|${ESCAPE}\\)`,
    String.raw`${ESCAPE}[@-Z\\^_]`,
  ].join('|'),
  'g',
);

/**
 * A text without the colours of a terminal and without the characters that no office document may
 * hold: one of them, and the file would not open. Takes any text in time.
 */
export function printableText(text: string): string {
  return text
    .replace(TERMINAL_ORDERS, '')
    .replace(/(?![\t\r\n])\p{Cc}|[\ufffe\uffff]/gu, '')
    .toWellFormed();
}
