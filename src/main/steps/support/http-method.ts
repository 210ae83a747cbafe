import { NonRetryableError } from '#shared/errors';
import { plainText } from '#shared/workflow/json-value';

const METHODS = new Set(['GET', 'POST', 'PUT', 'PATCH', 'DELETE', 'HEAD', 'OPTIONS']);

export function normaliseMethod(value: unknown): string {
  const method = normaliseMethodForPreview(value);
  if (METHODS.has(method)) return method;
  throw new NonRetryableError(`Unsupported HTTP method: ${method}`);
}

/** Takes any method, so that a summary shows what was configured. */
export function normaliseMethodForPreview(value: unknown): string {
  return plainText(value ?? 'GET').toUpperCase();
}
