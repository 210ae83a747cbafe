/*
 * Turns whatever a tool returned into text of limited length for a model. The shape of the value
 * decides the wording: text stays, text parts are joined, database tables become a ranked schema
 * and the rest becomes JSON. The questions matter for the order of tables only.
 */
import { tableLine } from '#shared/data-sources/table-line';
import { qualifiedName } from '#shared/data-sources/identifiers';
import type { DatabaseTable } from '#shared/records/data-source';
import { isRecord, recordOf } from '#shared/workflow/json-value';

import { maskedStart } from './masked-start';
import { rankForQuestions } from './rank-for-questions';

const MAX_RESULT_CHARS = 30_000;

/** What a tool answered to the questions, for the model. */
export function formatToolResult(
  toolName: string,
  result: unknown,
  questions: readonly string[] = [],
): string {
  const text = resultText(result, questions);
  const start = maskedStart(text, MAX_RESULT_CHARS);
  // Measured on the text before it is cut: exactly 30,000 characters get no mark.
  const end = text.length > MAX_RESULT_CHARS ? '\n… (truncated)' : '';
  return `Result of ${toolName}:\n${start}${end}`;
}

export function resultText(result: unknown, questions: readonly string[] = []): string {
  if (typeof result === 'string') return result;
  const { tables, content } = recordOf(result);
  // What MCP servers answer is a text in an envelope.
  if (Array.isArray(content) && content.length > 0 && content.every(isTextPart)) {
    return content.map(({ text }) => text).join('\n');
  }
  // `every` holds for an empty list too. Without the check of the length, an answer with no tables
  // would become an empty text instead of its JSON.
  if (Array.isArray(tables) && tables.length > 0 && tables.every(isTable)) {
    return schemaText(tables, questions);
  }
  try {
    // `JSON.stringify` gives undefined for undefined or a function, and throws on a cycle or a
    // BigInt; `String` covers both.
    return JSON.stringify(result) ?? String(result);
  } catch {
    return String(result);
  }
}

const isTextPart = (value: unknown): value is { readonly text: string } =>
  isRecord(value) && value['type'] === 'text' && typeof value['text'] === 'string';

const isTable = (value: unknown): value is DatabaseTable =>
  isRecord(value) && typeof value['table'] === 'string' && Array.isArray(value['columns']);

/** A line for each table, those first that the questions are about. What has no room is named. */
function schemaText(tables: readonly DatabaseTable[], questions: readonly string[]): string {
  const ranked = rankForQuestions(
    tables,
    (table) => ({
      name: qualifiedName(table),
      description: table.columns.map(({ name }) => name).join(' '),
    }),
    questions,
  );
  const names = ranked.map(qualifiedName);
  // Keeps room for the names of tables that are cut. Names of 4,000 characters leave 25,900 for
  // the lines; names of 20,000 would leave 9,900, so the floor of 15,000 applies.
  let left = Math.max(MAX_RESULT_CHARS / 2, MAX_RESULT_CHARS - names.join(', ').length - 100);
  const lines = ranked.map(tableLine);
  // Finds the first line that no longer fits, counting one character for its line break. At 0, no
  // table is shown with its columns and all are merely named.
  const cut = lines.findIndex((line) => (left -= line.length + 1) < 0);
  if (cut === -1) return lines.join('\n');
  return [
    ...lines.slice(0, cut),
    `Further tables, without their columns: ${names.slice(cut).join(', ')}`,
  ].join('\n');
}
