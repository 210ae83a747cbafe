/*
 * Lays out, checks and converts documents, and hands the outcome back as plain text. The
 * formatters answer with either a value or an error, and describeFailure folds both into one
 * string, so callers cannot tell them apart by type. convertDocument chooses among the same
 * functions by an id.
 */
import { formatAuto } from '#shared/templates/documents/format-document';
import { describeFault, type FormatResult } from '#shared/templates/documents/format-result';
import { formatJson, validateJson } from '#shared/templates/documents/json-document';
import { jsonToXml, xmlToJson } from '#shared/templates/documents/xml-json';

/** Documents laid out and converted. What is wrong with one stands in its place. */

export function describeFailure(result: FormatResult): string {
  return result.ok ? result.value : describeFault(result.error);
}

export function formatDocument(text: string, format: string, indent: number): string {
  return describeFailure(formatAuto(text, format || 'auto', indent));
}

export function jsonValidate(text: string): string {
  const reading = validateJson(text);
  return reading.ok ? 'Valid JSON.' : `Invalid JSON: ${describeFault(reading.error)}`;
}

/**
 * Answers with the word "true" or "false", not a boolean: in a JavaScript condition the text
 * "false" would count as true.
 */
export function isValidDocument(text: string, format: string): string {
  return String(formatAuto(text, format || 'auto').ok);
}

export function convertXmlToJson(text: string, indent: number): string {
  return describeFailure(xmlToJson(text, indent));
}

export function convertJsonToXml(text: string, rootName: string, indent: number): string {
  return describeFailure(jsonToXml(text, rootName || 'root', indent));
}

/**
 * Each entry is called with text, indent and root name in this order, so json-to-xml has to swap
 * the last two.
 */
const CONVERSIONS = new Map<string, (text: string, indent: number, rootName: string) => string>([
  ['xml-to-json', convertXmlToJson],
  ['json-to-xml', (text, indent, rootName) => convertJsonToXml(text, rootName, indent)],
  ['json-format', (text, indent) => formatDocument(text, 'json', indent)],
  ['json-minify', (text) => describeFailure(formatJson(text, 0))],
  ['xml-format', (text, indent) => formatDocument(text, 'xml', indent)],
  ['html-format', (text, indent) => formatDocument(text, 'html', indent)],
  ['sql-format', (text, indent) => formatDocument(text, 'sql', indent)],
]);

export const DOCUMENT_CONVERSIONS: readonly string[] = [...CONVERSIONS.keys()];

export function convertDocument(
  text: string,
  conversion: string,
  indent: number,
  rootName = 'root',
): string {
  const convert = CONVERSIONS.get(conversion);
  // Zero, negative numbers and NaN all become 2, as none of them is above 0. The functions called
  // directly pass their indent on unchanged.
  if (convert) return convert(text, indent > 0 ? indent : 2, rootName);
  const ids = DOCUMENT_CONVERSIONS.join(', ');
  return `Unknown conversion "${conversion}". Choose one of: ${ids}.`;
}
