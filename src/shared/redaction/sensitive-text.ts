import { API_KEYS } from './api-keys';
import { NAMED_SECRETS } from './named-secrets';

const PRIVATE_KEY = '[A-Z ]*PRIVATE KEY(?: BLOCK)?-----';
/** Whole keys; from the first beginning without an end, everything. */
const PRIVATE_KEYS = new RegExp(
  `-----BEGIN ${PRIVATE_KEY}[^]*?(?:(-----END ${PRIVATE_KEY})|$)`,
  'g',
);
/** A key that was cut off: its beginning, with the headers and lines of a key that follow. */
const PARTIAL_KEY = new RegExp(
  `-----BEGIN ${PRIVATE_KEY}(?:(?:\\s|\\\\[nr])*(?:[\\w-]+: .*|[\\w+/=]{16,}))*`,
  'g',
);
const MASKED_KEY = '[REDACTED_PRIVATE_KEY]';

/** Of a run of characters only the first possible beginning is tried. */
export const JSON_WEB_TOKENS = /\beyJ(?<!\beyJ[\w-]*?eyJ)[\w-]+\.[\w-]+\.[\w-]+\b/g;

/**
 * What looks like a credential, with its replacement, in the order in which they apply. The texts
 * come from anywhere: each pattern takes time in line with their length.
 */
const CREDENTIALS: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  // In a sentence, "bearer" is followed by a word.
  [
    /\bBearer\s+(?:(?<=\bAuthorization\W{1,5}Bearer\s+)|(?=[\w.~+/-]*\d|[\w.~+/-]{24}))[\w.~+/-]+=*/gi,
    'Bearer [REDACTED_TOKEN]',
  ],
  [/(\bAuthorization\W{1,5}(?:Basic|Digest|Token|ApiKey)\s+)[^\s"'\\]+/gi, '$1[REDACTED_TOKEN]'],
  [API_KEYS, '[REDACTED_API_KEY]'],
  [JSON_WEB_TOKENS, '[REDACTED_JWT]'],
  // Passwords in addresses, which may hold an "@". A number alone is a port.
  [
    /\b([a-z][a-z\d+.-]{1,20}:\/\/[^\s:/"]*):(?!\d+[/?#])[^\s@"]{1,1024}@(?:[^\s/"]*@)?/gi,
    '$1:[REDACTED_AUTH]@',
  ],
  // Whoever knows such an address can write to the chat.
  [/(\bapi\.telegram\.org\/(?:file\/)?bot)[\w:%-]+/g, '$1[REDACTED]'],
  [
    /(\bhooks\.slack\.com\/(?:services|workflows|triggers)\/|\bdiscord(?:app)?\.com\/api\/webhooks\/)[\w/-]+/g,
    '$1[REDACTED]',
  ],
  [
    /([?&](?:api_?key|access_?token|refresh_?token|client_?secret|token|key|secret|password|auth|sig|x-amz-signature)=)[^\s&#"]+/gi,
    '$1[REDACTED]',
  ],
  // Also inside JSON
  [/(\b(?:Set-)?Cookie\\*["']?:\s*\\*["']?)(?=[\w.-]+=)[^\r\n"'\\]+/gi, '$1[REDACTED]'],
  [/(\bcurl\b[^\n|;]{0,200}?\s(?:-u|--user)[ =]["']?[^\s:"']+:)[^\s"']+/g, '$1[REDACTED]'],
  ...NAMED_SECRETS.map((pattern) => [pattern, '$1[REDACTED]'] as const),
];

/** A server may set several cookies at once. */
const COOKIE_LISTS = /\bCookie\\*["']?:\s*\[[^\]\r]*/gi;
const COOKIE_IN_LIST = /(["'])(?=[\w.-]+=)[^"'\\]+/g;

const SHORTEST_SECRET = 3;

/** Masks the given secrets, each by its name, and everything that looks like a credential. */
export function redactSensitiveData(
  text: string,
  customSecrets: Readonly<Record<string, unknown>> = {},
): string {
  let masked = text;
  for (const [name, value] of longestFirst(customSecrets)) {
    masked = masked.replaceAll(value, () => `[REDACTED_${name.toUpperCase()}]`);
  }
  masked = masked.replace(PRIVATE_KEYS, (key, end) =>
    end ? MASKED_KEY : key.replace(PARTIAL_KEY, MASKED_KEY),
  );
  masked = masked.replace(COOKIE_LISTS, (list) => list.replace(COOKIE_IN_LIST, '$1[REDACTED]'));
  for (const [pattern, replacement] of CREDENTIALS) masked = masked.replace(pattern, replacement);
  return masked;
}

/** A secret that begins a longer one would leave the rest of it readable. */
function longestFirst(secrets: Readonly<Record<string, unknown>>): [name: string, value: string][] {
  return Object.entries(secrets)
    .filter((entry): entry is [string, string] => typeof entry[1] === 'string')
    .filter(([, value]) => value.length >= SHORTEST_SECRET)
    .sort(([, a], [, b]) => b.length - a.length);
}
