const ESCAPE = '\u001b';
const BELL = '\u0007';

/** What a program tells its terminal: colours and places, titles and links, and the rest. */
const TERMINAL_ORDERS = new RegExp(
  [
    String.raw`(?:${ESCAPE}\[|\u009b)[\d:;<=>?]*[ -/]*[@-~]`,
    String.raw`${ESCAPE}\][^${BELL}${ESCAPE}]*(?:${BELL}|${ESCAPE}\\)`,
    String.raw`${ESCAPE}(?:[#%(-/][\dA-Za-z]|[78=>@-Z\\^_c])`,
  ].join('|'),
  'g',
);

/**
 * What a program wrote, without its colours. Takes any output in time: the function that Node has
 * for this needs minutes for a few hundred thousand titles without an end.
 */
export const withoutTerminalOrders = (text: string): string => text.replace(TERMINAL_ORDERS, '');

/**
 * A text without the colours of a terminal and without the characters that no office document may
 * hold: one of them, and the file would not open. Takes any text in time.
 */
export function printableText(text: string): string {
  return withoutTerminalOrders(text)
    .replace(/(?![\t\r\n])\p{Cc}|[\ufffe\uffff]/gu, '')
    .toWellFormed();
}
