/** The forms of well-known API keys. */
const API_KEYS = [
  '(?:sk|pk|rk)-[\\w-]{8,}', // AI services
  '(?:sk|pk|rk)_(?:live|test)_\\w{8,}', // payments
  'gh[pousr]_\\w{8,}', // code hosting
  'github_pat_\\w{8,}',
  '(?:xox[bp]|xapp)-[\\w-]{8,}', // team chat
  'AIzaSy[\\w-]{8,}', // cloud services
];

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

/**
 * What looks like a credential, with its replacement, in the order in which they apply. The texts
 * come from anywhere: each pattern takes time in line with their length.
 */
const CREDENTIALS: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  [/\bBearer\s+[\w.~+/-]+=*/gi, 'Bearer [REDACTED_TOKEN]'],
  [new RegExp(`\\b(?:${API_KEYS.join('|')})\\b`, 'g'), '[REDACTED_API_KEY]'],
  // JSON Web Tokens. Of a run of characters only the first possible beginning is tried.
  [/\beyJ(?<!\beyJ[\w-]*?eyJ)[\w-]+\.[\w-]+\.[\w-]+\b/g, '[REDACTED_JWT]'],
  // Passwords in web addresses, which may hold an "@". A number alone is a port.
  [/\b(https?:\/\/[^\s:/"]+):(?!\d+[/?#])[^\s@"]{1,1024}@(?:[^\s/"]*@)?/g, '$1:[REDACTED_AUTH]@'],
  [/([?&](?:api_?key|access_?token|token|key|secret|password|auth)=)[^\s&#"]+/gi, '$1[REDACTED]'],
];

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
