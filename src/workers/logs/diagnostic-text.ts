import { redactSensitiveData } from '#shared/redaction/sensitive-text';

/** Folders whose paths name the user, each with what stands in its place. */
export type FolderNames = readonly (readonly [folder: string, name: string])[];

const LONGEST_TEXT = 4000;
const DEEPEST = 6;
const MOST_ITEMS = 50;
const MOST_MEMBERS = 100;

/** Their values are left out, whatever they hold. */
const SENSITIVE_NAME =
  /authorization|cookie|credential|license|pass|secret|token|api[-_]?key|private[-_]?key/i;

/** A report to others is stricter than a log: what may be a word only goes too, and so do addresses. */
const STRICTER: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  [/\bBearer\s+(?:\[REDACTED_TOKEN\]|[\w.~+/-]+=*)/gi, 'Bearer [REDACTED]'],
  [/\[REDACTED_API_KEY\]|\b[spr]k-[\w-]{12,}/g, '[REDACTED_KEY]'],
  [/[\w.%+-]{1,64}@[a-z\d-]+(?:\.[a-z\d-]+)*\.[a-z]{2,}/gi, '[REDACTED_EMAIL]'],
];

/** Makes texts and values of the log fit to be given to others. */
export function diagnosticSanitizer(folders: FolderNames) {
  const paths = folders
    .filter(([folder]) => folder.length > 2)
    .map(([folder, name]) => {
      const spellings = [folder, folder.replaceAll('\\', '/')].map(RegExp.escape);
      return [new RegExp(spellings.join('|'), 'gi'), name] as const;
    });

  function sanitizeText(text: string): string {
    let masked = text;
    for (const [path, name] of paths) masked = masked.replace(path, () => name);
    masked = redactSensitiveData(masked);
    for (const [pattern, replacement] of STRICTER) masked = masked.replace(pattern, replacement);
    return masked.slice(0, LONGEST_TEXT);
  }

  function sanitizeValue(value: unknown, name = '', depth = 0): unknown {
    if (SENSITIVE_NAME.test(name)) return '[REDACTED]';
    if (depth > DEEPEST) return '[TRUNCATED]';
    if (typeof value === 'string') return sanitizeText(value);
    if (typeof value !== 'object' || value === null) return value;
    if (Array.isArray(value)) {
      return value.slice(0, MOST_ITEMS).map((item) => sanitizeValue(item, '', depth + 1));
    }
    return Object.fromEntries(
      Object.entries(value)
        .slice(0, MOST_MEMBERS)
        .map(([member, held]) => [member, sanitizeValue(held, member, depth + 1)]),
    );
  }

  return { sanitizeText, sanitizeValue };
}
