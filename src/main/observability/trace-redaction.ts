import { REDACTED, redactWith } from '#shared/redaction/known-secrets';

import { secretsRepo } from '../database/repos/secrets-repo';

const MAX_ATTRIBUTES = 50;
const MAX_KEY_LENGTH = 80;
const MAX_VALUE_LENGTH = 500;

const SENSITIVE_KEY =
  /secret|token|password|authorization|cookie|credential|api.?key|private.?key/is;

/** The text without the user's own secrets and without bearer tokens, cut to a length. */
export function redactText(text: string, maxLength: number): string {
  const secrets = globalSecrets();
  let redacted = redactWith(secrets.map(([, value]) => value))(text);
  for (const [name] of secrets) {
    const assignment = new RegExp(`${RegExp.escape(name)}\\s*[:=]\\s*[^\\s,;]+`, 'gi');
    redacted = redacted.replace(assignment, () => `${name}=${REDACTED}`);
  }
  return redacted.replace(/(bearer\s+)[\w.~+/-]+/gi, `$1${REDACTED}`).slice(0, maxLength);
}

/** A trace is written even when the secrets can't be read. */
function globalSecrets(): [name: string, value: string][] {
  try {
    return Object.entries(secretsRepo.getAll());
  } catch {
    return [];
  }
}

/** Plain, short values under short names; what a name marks as secret is not kept. */
export function sanitizeTraceAttributes(
  attributes: Readonly<Record<string, unknown>> = {},
): Record<string, string | number | boolean | null> {
  const kept = Object.entries(attributes).slice(0, MAX_ATTRIBUTES);
  return Object.fromEntries(
    kept.map(([key, value]) => [
      key.slice(0, MAX_KEY_LENGTH),
      SENSITIVE_KEY.test(key) ? REDACTED : toPlain(redactText(toText(value), MAX_VALUE_LENGTH)),
    ]),
  );
}

function toText(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (typeof value !== 'object') return String(value);
  try {
    return JSON.stringify(value);
  } catch {
    return Array.isArray(value) ? `[${value.length} items]` : '[unserialisable object]';
  }
}

/** Texts that stand for a flag or a number become one, unless digits would get lost. */
function toPlain(text: string): string | number | boolean | null {
  if (text === '') return null;
  if (text === 'true' || text === 'false') return text === 'true';
  return /^-?\d+(\.\d+)?$/.test(text) && String(Number(text)) === text ? Number(text) : text;
}
