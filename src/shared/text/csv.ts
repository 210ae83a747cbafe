import { readAmount } from '#shared/text/grouped-number';

const LINE_END = '\r\n';

/** Rows as a file for spreadsheets, each with its line end. */
export const csvOf = (rows: readonly (readonly string[])[]): string =>
  rows.map((row) => row.map(csvCell).join(',') + LINE_END).join('');

/**
 * A spreadsheet would run what begins like a formula, and make a number of "+4915112345678". An amount
 * below zero is neither.
 */
export function csvCell(text: string): string {
  const isAmount = () => !Number.isNaN(Number(text)) || readAmount(text) !== undefined;
  const isFormula = /^[=+\-@\t\r]/.test(text) && !(text.startsWith('-') && isAmount());
  const safe = isFormula ? `'${text}` : text;
  return /[",\r\n]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}
