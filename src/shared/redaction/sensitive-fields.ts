import { redactSensitiveData } from './sensitive-text';

const SENSITIVE_FIELD_NAMES = new Set(
  [
    'apiKey',
    'accessToken',
    'refreshToken',
    'secret',
    'clientSecret',
    'password',
    'passwd',
    'authorization',
    'privateKey',
    'cookie',
    'setCookie',
  ].map(normalizeFieldName),
);

/** The form in which field names are compared: "api_key" and "API-KEY" are one name. */
export function normalizeFieldName(name: string): string {
  return name.toLowerCase().replace(/[^a-z\d]/g, '');
}

/** A copy of plain data without the values of sensitive fields and the credentials in its texts. */
export function sanitizeSnapshotObject(value: unknown): unknown {
  if (typeof value === 'string') return redactSensitiveData(value);
  if (Array.isArray(value)) return value.map(sanitizeSnapshotObject);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, field]) => [
      name,
      SENSITIVE_FIELD_NAMES.has(normalizeFieldName(name))
        ? '[REDACTED]'
        : sanitizeSnapshotObject(field),
    ]),
  );
}
