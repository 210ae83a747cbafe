/*
 * Hands a document to the writer of its format and passes that writer's result on unchanged. With
 * "auto" the format is detected first. A name that has no writer becomes a failed result instead
 * of an exception.
 */
import { detectDataFormat } from '#shared/templates/documents/detect-format';
import type { FormatResult } from '#shared/templates/documents/format-result';
import { formatJson } from '#shared/templates/documents/json-document';
import { formatSql } from '#shared/templates/documents/sql-layout';
import { formatXml } from '#shared/templates/documents/xml-layout';

/** Lays out a document in the given format; "auto" takes the one that it looks like. */
export function formatAuto(text: string, format = 'auto', indent = 2): FormatResult {
  const name = format === 'auto' ? detectDataFormat(text) : format;
  switch (name) {
    case 'json':
      return formatJson(text, indent);
    case 'xml':
    case 'html':
      return formatXml(text, indent, name);
    case 'sql':
      return formatSql(text, indent);
  }
  // Reached by every name without a case above: "csv" gives "Formatting CSV is not supported yet."
  const message =
    name === 'unknown'
      ? 'This does not look like JSON, XML, HTML or SQL. Choose the format explicitly if you know what it is.'
      : `Formatting ${name.toUpperCase()} is not supported yet.`;
  return { ok: false, error: { message }, format: name };
}
