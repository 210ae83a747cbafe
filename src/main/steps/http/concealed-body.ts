import { SENSITIVE_NAME } from '#shared/redaction/known-secrets';
import { isRecord } from '#shared/workflow/json-value';

const SHORTEST_SECRET = 4;

interface ConcealedBody {
  /** A copy with a placeholder for each secret. */
  readonly concealed: unknown;
  /** Puts the same placeholders into another text. */
  hide(text: string): string;
  /** Puts the secrets back, wherever their placeholders are by now. */
  reveal(value: unknown): unknown;
}

/** Keeps the known secrets of a JSON value, and what its names call secret, from whoever reads it. */
export function concealSecrets(body: unknown, secrets: readonly string[]): ConcealedBody {
  const placeholders = new Map<string, unknown>();
  const placeholderOf = (secret: unknown) => {
    const known = [...placeholders].find(([, value]) => value === secret)?.[0];
    const placeholder = known ?? `<secret ${placeholders.size + 1}>`;
    placeholders.set(placeholder, secret);
    return placeholder;
  };
  const known = secrets
    .filter((secret) => secret.length >= SHORTEST_SECRET)
    // A secret that begins a longer one would leave the rest of it readable.
    .sort((a, b) => b.length - a.length);

  const hideKnown = (text: string) =>
    known.reduce(
      (hidden, secret) =>
        hidden.includes(secret) ? hidden.replaceAll(secret, () => placeholderOf(secret)) : hidden,
      text,
    );

  const conceal = (value: unknown, name = ''): unknown => {
    if (Array.isArray(value)) return value.map((item) => conceal(item, name));
    if (isRecord(value)) {
      const fields = Object.entries(value).map(([key, field]) => [key, conceal(field, key)]);
      return Object.fromEntries(fields);
    }
    const isScalar = typeof value === 'string' || typeof value === 'number';
    if (!isScalar || value === '') return value;
    if (SENSITIVE_NAME.test(name)) return placeholderOf(value);
    return typeof value === 'string' ? hideKnown(value) : value;
  };

  const reveal = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(reveal);
    if (isRecord(value)) {
      return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, reveal(field)]));
    }
    if (typeof value !== 'string') return value;
    if (placeholders.has(value)) return placeholders.get(value);
    return [...placeholders].reduce(
      (text, [placeholder, secret]) => text.replaceAll(placeholder, () => String(secret)),
      value,
    );
  };

  const concealed = conceal(body);
  const hide = (text: string) =>
    [...placeholders].reduce(
      (hidden, [placeholder, secret]) =>
        String(secret).length >= SHORTEST_SECRET
          ? hidden.replaceAll(String(secret), () => placeholder)
          : hidden,
      hideKnown(text),
    );
  return { concealed, hide, reveal };
}
