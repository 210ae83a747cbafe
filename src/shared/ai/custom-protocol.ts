/*
 * Builds a request body from a user's template and picks the reply out of the answer by paths;
 * sending is left to the caller. Validation makes a trial run through the same builder that fills
 * real requests, so a template fault is worded alike in both. On the way back the reply text is
 * required and its absence throws, while token counts are optional and simply drop out.
 */
import { messageOf } from '#shared/errors';
import { isRecord } from '#shared/workflow/json-value';

/**
 * A provider that the user describes: a template of the request, and paths to what stands in the
 * answer. The provider's own address is the whole endpoint.
 */
export interface CustomProtocolConfig {
  readonly requestTemplate: string;
  /** Names and positions with dots between them: "choices.0.message.content". */
  readonly responseTextPath: string;
  /**
   * Null, absent or blank means that no count is read, which is no error.
   */
  readonly promptTokensPath?: string | null;
  readonly completionTokensPath?: string | null;
}

/** What a template may hold, each as a whole JSON string with its quotes. */
export const CUSTOM_PROTOCOL_PLACEHOLDERS = [
  { token: '{{model}}', describes: 'The model name, as a string.' },
  {
    token: '{{messages}}',
    describes: 'The whole conversation, as an array of { role, content } objects.',
  },
  {
    token: '{{prompt}}',
    describes:
      'The conversation flattened into one string, for endpoints that take a single prompt.',
  },
  {
    token: '{{system}}',
    describes: 'Only the system instructions, as a string. Empty when there are none.',
  },
] as const;

/**
 * The quotes around "{{messages}}" are replaced together with it, so the endpoint receives an
 * array and not a string.
 */
export const DEFAULT_CUSTOM_REQUEST_TEMPLATE = `{
  "model": "{{model}}",
  "messages": "{{messages}}"
}`;

export interface PlainMessage {
  readonly role: string;
  readonly content: string;
}

/** The description or the answer does not fit the endpoint. */
export class CustomProtocolError extends Error {
  override readonly name = 'CustomProtocolError';
}

/** What keeps the description from being used, in sentences for the user. */
export function validateCustomProtocol(config: CustomProtocolConfig): string[] {
  const problems: string[] = [];
  if (!config.requestTemplate.trim()) {
    problems.push('Add a request body template.');
  } else {
    try {
      const messages = [{ role: 'user', content: 'ping' }];
      // Only the exception matters here; the body is dropped.
      buildCustomRequestBody(config.requestTemplate, { model: 'test-model', messages });
    } catch (error) {
      // The builder stops at its first fault, so a template adds at most one sentence to the list.
      problems.push(messageOf(error));
    }
  }
  if (!config.responseTextPath.trim()) {
    problems.push('Add the path to the reply text, for example choices.0.message.content.');
  }
  return problems;
}

/**
 * Takes in the surrounding quotes, because the inserted JSON brings its own quotes or brackets.
 * Spaces inside the braces are allowed, capitals are not.
 */
const FILLED_PLACEHOLDER = /"\{\{ *(model|messages|prompt|system) *\}\}"/g;
/**
 * Ignores case so that "{{MODEL}}" is reported instead of being sent as text. It has no "g" flag,
 * so exec keeps no position between calls.
 */
const ANY_PLACEHOLDER = /\{\{ *([a-z]+) *\}\}/i;

export function buildCustomRequestBody(
  template: string,
  { model, messages }: { readonly model: string; readonly messages: readonly PlainMessage[] },
): unknown {
  // With the correct placeholders out of the way, what still matches is misplaced or unknown. This
  // must look at the template before filling, or braces in a message would be reported.
  const unknown = ANY_PLACEHOLDER.exec(template.replace(FILLED_PLACEHOLDER, 'null'))?.[1];
  if (unknown) {
    const tokens = CUSTOM_PROTOCOL_PLACEHOLDERS.map(({ token }) => token);
    // The comparison is exact: "messages" is known and only lacks its place as a whole value,
    // while "MODEL" is unknown.
    const known = tokens.find((token) => token === `{{${unknown}}}`);
    if (known) {
      throw new CustomProtocolError(
        `The placeholder ${known} must be a whole value with quotes around it: "${known}".`,
      );
    }
    const available = tokens.join(', ');
    throw new CustomProtocolError(
      `Unknown placeholder "{{${unknown}}}" in the request template. Available: ${available}.`,
    );
  }
  // System messages are collected here in addition: they also stay in the values for "messages"
  // and "prompt".
  const system = messages.filter(({ role }) => role === 'system').map(({ content }) => content);
  // Copies just role and content, so further properties of a message do not reach the endpoint.
  const values: Readonly<Record<string, unknown>> = {
    model,
    messages: messages.map(({ role, content }) => ({ role, content })),
    prompt: messages.map(({ role, content }) => `${role}: ${content}`).join('\n'),
    system: system.join('\n').trim(),
  };
  // A function as replacement inserts its result literally, where a string would have its "$&"
  // expanded. Stringifying escapes the value: m"1 becomes "m\"1". Inserted text is not searched
  // again for placeholders.
  const filled = template.replace(FILLED_PLACEHOLDER, (_, name) => JSON.stringify(values[name]));
  // The inserted values are valid JSON by themselves, so a failure here comes from the template
  // around them, such as a comma before the closing brace.
  try {
    return JSON.parse(filled);
  } catch (error) {
    const reason = messageOf(error);
    throw new CustomProtocolError(
      `The request template is not valid JSON once filled in: ${reason}`,
    );
  }
}

/** The value at a path with dots between its names and positions, or undefined. */
export function readByPath(source: unknown, path: string): unknown {
  // Blank segments vanish: " choices . 0 ..message" gives "choices", "0" and "message". A name
  // that itself contains a dot cannot be reached.
  const segments = path
    .split('.')
    .map((segment) => segment.trim())
    .filter(Boolean);
  // Without this, reduce would hand back the whole source for an empty path.
  if (segments.length === 0) return undefined;
  return segments.reduce<unknown>((value, segment) => {
    // Accepts digits only, so "length" or "first" finds nothing on an array; a position past its
    // end gives undefined as well.
    if (Array.isArray(value)) return /^\d+$/.test(segment) ? value[Number(segment)] : undefined;
    // Own properties only, or "constructor" would find something on any plain object. Once a step
    // gives undefined, the remaining ones do too.
    return isRecord(value) && Object.hasOwn(value, segment) ? value[segment] : undefined;
  }, source);
}

export interface CustomResponse {
  readonly text: string;
  readonly promptTokens?: number;
  readonly completionTokens?: number;
}

export function readCustomResponse(
  body: unknown,
  paths: Omit<CustomProtocolConfig, 'requestTemplate'>,
): CustomResponse {
  const { responseTextPath, promptTokensPath, completionTokensPath } = paths;
  const text = readByPath(body, responseTextPath);
  // Null counts as missing, but an empty string passes as a reply without text.
  if (text == null) {
    throw new CustomProtocolError(
      `No value at "${responseTextPath}" in the provider's response. Check the answer path against what this endpoint actually returns.`,
    );
  }
  // Arrays end up here too. Numbers and booleans go on and are turned into text, so 42 becomes
  // "42".
  if (typeof text === 'object') {
    throw new CustomProtocolError(
      `"${responseTextPath}" points at an object, not the reply text. Extend the path to the field holding the text.`,
    );
  }
  return {
    text: String(text),
    promptTokens: tokenCount(readByPath(body, promptTokensPath ?? '')),
    completionTokens: tokenCount(readByPath(body, completionTokensPath ?? '')),
  };
}

function tokenCount(value: unknown): number | undefined {
  // Arrays have to be stopped before the conversion, as Number([5]) would yield 5.
  if (value === undefined || (typeof value === 'object' && value !== null)) return undefined;
  // Accepts counts sent as strings: "12" gives 12, while "abc" and -1 give undefined.
  const count = Number(value);
  return Number.isFinite(count) && count >= 0 ? count : undefined;
}
