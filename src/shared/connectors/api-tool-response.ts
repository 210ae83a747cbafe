import { isRecord } from '#shared/workflow/json-value';

/** The answer of an imported API to a call of one of its tools. An error status is an answer too. */
export interface ApiToolResponse {
  readonly status: number;
  readonly ok: boolean;
  /** Parsed JSON, or else the text; after paging, the list of all items. */
  readonly body: unknown;
  readonly pagination?: { readonly pages: number; readonly limitReached: boolean };
}

function isApiToolResponse(value: unknown): value is ApiToolResponse {
  return (
    isRecord(value) &&
    typeof value.ok === 'boolean' &&
    typeof value.status === 'number' &&
    'body' in value
  );
}

/** The data in a tool's reply. Fails when the reply tells of an HTTP error. */
export function apiToolResultData(reply: unknown, operation: string): unknown {
  if (!isApiToolResponse(reply)) return reply;
  if (reply.ok) return reply.body;
  const detail = apiErrorDetail(reply.body);
  throw new Error(`"${operation}" returned HTTP ${reply.status}${detail && ` — ${detail}`}`);
}

const DETAIL_FIELDS = ['message', 'error', 'error_description', 'detail', 'title'];

/** What an API says about an error, in a few words; empty when it says nothing. */
export function apiErrorDetail(body: unknown): string {
  const said = isRecord(body)
    ? DETAIL_FIELDS.map((field) => body[field]).find(
        (text) => typeof text === 'string' && text.trim(),
      )
    : body;
  return typeof said === 'string' ? said.slice(0, 200).trim() : '';
}
