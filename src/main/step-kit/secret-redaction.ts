import { redactWith } from '#shared/redaction/known-secrets';

/** Hides the secrets in a text. */
export const redactSecretsFromLog = (
  text: string,
  secrets: Readonly<Record<string, string>> = {},
): string => redactWith(Object.values(secrets))(text);
