/*
 * Replaces credentials in recorded data, judging a member by its name first and its text second.
 * Objects and arrays are walked recursively and rebuilt, so the input stays unchanged.
 */
import { withoutHarmlessWords } from '#shared/redaction/harmless-names';
import { JSON_WEB_TOKENS } from '#shared/redaction/sensitive-text';
import { isRecord } from '#shared/workflow/json-value';

/**
 * Without the g flag, since test() would then carry its position over from one call to the next.
 */
const SENSITIVE_KEY =
  /authorization|cookie|credential|license|pass|secret|token|api[-_]?key|private[-_]?key/i;

/**
 * Applied in this order, each to the result of the one before. The last keeps the parameter's
 * name: "?token=abc&x=1" becomes "?token=[REDACTED]&x=1".
 */
const CREDENTIALS: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  [/\bBearer\s+[\w.~+/-]+=*/gi, 'Bearer [REDACTED]'],
  [/\b[spr]k-[\w-]{12,}/g, '[REDACTED_KEY]'],
  [JSON_WEB_TOKENS, '[REDACTED_JWT]'],
  [/([?&](?:api_?key|access_?token|token|key|secret)=)[^&#\s]+/gi, '$1[REDACTED]'],
];

/** A text without what looks like a credential. */
export function redactedText(text: string): string {
  return CREDENTIALS.reduce(
    (redacted, [pattern, replacement]) => redacted.replace(pattern, replacement),
    text,
  );
}

/** A copy of plain data in which neither names nor texts give a credential away. */
export function redactedValue(value: unknown, key = ''): unknown {
  // A sensitive name hides the whole member, including an object or array, before anything looks
  // inside.
  if (SENSITIVE_KEY.test(withoutHarmlessWords(key))) return '[REDACTED]';
  if (typeof value === 'string') return redactedText(value);
  if (Array.isArray(value)) return value.map((item) => redactedValue(item));
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [name, redactedValue(member, name)]),
  );
}
