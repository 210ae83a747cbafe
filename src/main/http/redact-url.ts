const REDACTED = '[redacted]';

const SECRET_NAME = /api.?key|authorization|bearer|token|password|secret|credential|signature|sig/i;
/** A long segment that also calls itself a secret. */
const TOKEN_LIKE = /^[\w.~+/=-]{24,}$/;

/**
 * An address as logs and models may see it; any other text stays as it is. `secretNames` are query
 * parameters that are known to be secret.
 */
export function redactUrlForLog(
  address: string | URL,
  secretNames: readonly string[] = [],
): string {
  const url = URL.parse(String(address));
  if (!url) return String(address);
  if (url.username) url.username = REDACTED;
  if (url.password) url.password = REDACTED;
  for (const name of new Set(url.searchParams.keys())) {
    if (SECRET_NAME.test(name) || secretNames.includes(name)) url.searchParams.set(name, REDACTED);
  }
  const segments = url.pathname.split('/');
  url.pathname = segments
    .map((segment, index) => {
      const follows = index > 0 && SECRET_NAME.test(segments[index - 1] ?? '');
      const isToken = SECRET_NAME.test(segment) && TOKEN_LIKE.test(segment);
      return segment && (follows || isToken) ? REDACTED : segment;
    })
    .join('/');
  return url.href;
}
