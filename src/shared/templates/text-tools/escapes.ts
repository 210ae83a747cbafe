/*
 * Escapes texts for several formats and undoes it for some of them. HTML and XML share one set of
 * replacements and differ in the apostrophe; the way back goes through decodeReferences with a
 * table of names for each. Source code and JSON both rely on JSON.stringify for the escapes
 * themselves.
 */
import { decodeReferences } from '#shared/templates/character-references';

/** Texts as they stand inside HTML, XML, source code, JSON, CSV and SQL, and back. */

const XML_NAMED_ENTITIES = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
]);

const HTML_NAMED_ENTITIES = new Map([
  ...XML_NAMED_ENTITIES,
  ['nbsp', '\u00a0'],
  ['copy', '©'],
  ['reg', '®'],
  ['hellip', '…'],
  ['mdash', '—'],
  ['ndash', '–'],
  ['lsquo', '‘'],
  ['rsquo', '’'],
  ['ldquo', '“'],
  ['rdquo', '”'],
  ['trade', '™'],
  ['euro', '€'],
  ['pound', '£'],
  ['yen', '¥'],
  ['cent', '¢'],
  ['deg', '°'],
  ['plusmn', '±'],
  ['times', '×'],
  ['divide', '÷'],
]);

export function htmlEscape(text: string): string {
  return escapeMarkup(text).replaceAll("'", '&#39;');
}

export function xmlEscape(text: string): string {
  return escapeMarkup(text).replaceAll("'", '&apos;');
}

function escapeMarkup(text: string): string {
  // The ampersand must go first. Were it replaced after `<`, the new `&lt;` would turn into
  // `&amp;lt;`.
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}

export function htmlUnescape(text: string): string {
  return unescapeNamedEntities(text, HTML_NAMED_ENTITIES);
}

export function xmlUnescape(text: string): string {
  return unescapeNamedEntities(text, XML_NAMED_ENTITIES);
}

export function unescapeNamedEntities(text: string, entities: ReadonlyMap<string, string>): string {
  return decodeReferences(text, (name) => entities.get(name));
}

/** For a text between double quotes in most programming languages. */
export function codeEscape(text: string): string {
  return text.replace(/["\\]|\p{Cc}/gu, jsonEscape);
}

/** The text as it stands between the quotes of a JSON string. */
export function jsonEscape(text: string): string {
  // JSON.stringify puts quotes around the text, and the slice takes off just these two characters.
  return JSON.stringify(text).slice(1, -1);
}

export function jsonUnescape(text: string): string {
  try {
    // The quotes are put back before parsing, so a bare quote inside ends the string early and
    // throws, while `\"` is read as a quote.
    return String(JSON.parse(`"${text}"`));
  } catch {
    throw new Error(
      'Invalid JSON-escaped string. Provide the escaped contents without surrounding quotes.',
    );
  }
}

export function csvEscapeField(text: string): string {
  // Quotes are doubled inside the added pair: `5", long` becomes `"5"", long"`.
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

export function sqlEscape(text: string): string {
  return text.replaceAll("'", "''");
}
