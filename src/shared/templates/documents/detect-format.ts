/*
 * Guesses the format of a text from an ordered list of patterns without parsing it, so a match
 * does not mean that the document is valid.
 */
import type { FormatName } from '#shared/templates/documents/format-result';

/** Recognises a document by how it begins. The first rule that holds gives the format. */

const SQL_STARTS = [
  'select',
  'insert\\s+into',
  'update',
  'delete\\s+from',
  '(?:create|drop)\\s+(?:table|view|index)',
  'create\\s+schema',
  'alter\\s+table',
  'with',
  'merge',
  'truncate',
];

/**
 * Blanks do not fit in a field, so `first name,age` is not taken for CSV.
 */
const CSV_FIELD = '[\\w"\'.-]+';

/**
 * `<root><p>x</p></root>` also fits the later `<` rule for XML; it is HTML because the search for
 * known tags comes first.
 */
const RULES: readonly (readonly [format: FormatName, pattern: RegExp])[] = [
  ['unknown', /^$/],
  ['json', /^[[{]/],
  ['html', /^<(?:!doctype\s+html|html\b|!--)/i],
  ['xml', /^<\?xml\b/i],
  // Comments may come first.
  ['sql', new RegExp(`^(?:--[^\\n]*\\n\\s*)*(?:${SQL_STARTS.join('|')})\\b`, 'i')],
  ['html', /^(?=<)[^]*?<(?:div|span|body|head|script|style|p|a|img|br|table)\b/i],
  ['xml', /^</],
  ['csv', new RegExp(`^${CSV_FIELD}(?:\\s*,\\s*${CSV_FIELD})+\\s*\\n`)],
  ['yaml', /(?:^|\n)(?:[^\S\n]*[\w.-]+[^\S\n]*:\s|-[^\S\n]+\S)/],
];

export function detectDataFormat(text: string): FormatName {
  const document = text.trim();
  return RULES.find(([, pattern]) => pattern.test(document))?.[0] ?? 'unknown';
}
