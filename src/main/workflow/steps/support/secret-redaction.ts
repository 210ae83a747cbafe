import { jsonEscape } from '#shared/templates/text-tools/escapes';

/** Names of inputs and headers whose values are nobody's business. */
export const SENSITIVE_INPUT_PATTERN =
  /api.?key|authorization|bearer|token|password|secret|webhook|credential/i;

export const REDACTED = '[redacted]';

/** Shorter values would blacken ordinary words. */
const SHORTEST_SECRET = 4;

/** Hides the secrets in a text, also where they stand inside JSON. */
export function redactSecretsFromLog(
  text: string,
  secrets: Readonly<Record<string, string>> = {},
): string {
  return (
    Object.values(secrets)
      .filter((secret) => secret.length >= SHORTEST_SECRET)
      .flatMap((secret) => [secret, jsonEscape(secret)])
      // A secret that begins a longer one would leave the rest of it readable.
      .sort((a, b) => b.length - a.length)
      .reduce((redacted, secret) => redacted.replaceAll(secret, REDACTED), text)
  );
}
