import { messageOf } from '#shared/errors';
import { isRecord, type JsonRecord, readExactJson } from '#shared/workflow/json-value';

/** The data that expressions read, or why there is none. */
export interface ParsedContext {
  readonly data: JsonRecord;
  readonly error: string;
}

export function parseContext(text: string): ParsedContext {
  try {
    const data = readExactJson(text);
    if (isRecord(data)) return { data, error: '' };
    const error = 'Context must be a JSON object containing input, results, or variables.';
    return { data: {}, error };
  } catch (error) {
    return { data: {}, error: `Invalid JSON context: ${messageOf(error)}` };
  }
}

/** Indented, or as it was when it is no JSON. */
export function formatJson(text: string): string {
  try {
    return JSON.stringify(JSON.parse(text), null, 2);
  } catch {
    return text;
  }
}

/** The expression as the argument of a helper. Of several tags, the inner ones stay. */
export function withHelper(expression: string, helper: string): string {
  const opened = expression.replace(/^\{\{\s*/, '');
  const inside = opened.endsWith('}}') ? opened.slice(0, -2).trimEnd() : opened;
  return `{{ ${helper} ${inside} }}`;
}
