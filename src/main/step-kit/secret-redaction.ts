import { jsonEscape } from '#shared/templates/text-tools/escapes';
import type { Redact } from '#shared/workflow/step-context';

/** Names of inputs and headers whose values are nobody's business. */
export const SENSITIVE_INPUT_PATTERN =
  /api.?key|authorization|bearer|token|password|secret|webhook|credential/i;

export const REDACTED = '[redacted]';

/** Shorter values would blacken ordinary words. */
const SHORTEST_SECRET = 4;

/** Hides the secrets in a text, also where they stand inside JSON. */
export const redactSecretsFromLog = (
  text: string,
  secrets: Readonly<Record<string, string>> = {},
): string => redactWith(Object.values(secrets))(text);

/** The same for many texts. */
export function redactWith(secrets: Iterable<string>): Redact {
  const hidden = [...secrets]
    // Steps trim what they render, and a pasted secret often ends with a line break.
    .map((secret) => secret.trim())
    .filter((secret) => secret.length >= SHORTEST_SECRET)
    // A result can be a JSON text itself, and then stands in that of a record.
    .flatMap((secret) => [secret, jsonEscape(secret), jsonEscape(jsonEscape(secret))]);
  // A secret that begins a longer one would leave the rest of it readable.
  const longestFirst = [...new Set(hidden)].sort((a, b) => b.length - a.length);
  return (text) =>
    longestFirst.reduce((redacted, secret) => redacted.replaceAll(secret, REDACTED), text);
}
