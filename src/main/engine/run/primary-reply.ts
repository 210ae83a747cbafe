import type { JsonRecord } from '#shared/workflow/json-value';

/** Results that are no answer to the user, beside those whose name ends in "Path". */
const IGNORED = new Set([
  'exportedDocument',
  'qrCode',
  'qrHtml',
  'route',
  'sentiment',
  'buildOk',
  'buildEnvironmental',
  'buildSandboxMode',
  'buildSandboxImage',
  'totalEdits',
  'generatedTaskCount',
  'securityFindings',
  'queuedTasks',
  'repositories',
  'pdfText',
  'emailSent',
  'replied',
  'foreachResults',
  'approved',
  'approvedReason',
  'approvedNote',
  'reason',
  'note',
  'httpResponse',
  'primaryRepository',
]);

/** Names that say that a text is meant for the user. */
const ANSWERS = ['answer', 'draftReply', 'reply', 'agenticSummary'];

const PREFERRED = ['summary', 'aiResult', 'renderedTemplate', 'analysis', 'implementationPlan'];

/**
 * The text among a run's results that says best what came out of it. `written` names those that AI
 * steps wrote, in their order: what the last of them says rests on all before.
 */
export function pickPrimaryReply(
  results: JsonRecord,
  written: readonly string[] = [],
): string | null {
  const named = (keys: readonly string[]) =>
    keys.flatMap((key) => readable(key, results[key]) ?? []);
  const last = written.findLast((key) => named([key]).some(isProse));
  const [best] = [
    ...named(ANSWERS),
    ...(last ? [wholeOf(last, results)] : []),
    ...named(PREFERRED),
  ];
  if (best) return best;
  const texts = Object.entries(results).flatMap(([key, value]) => readable(key, value) ?? []);
  return longest(texts.filter(isProse)) ?? longest(texts) ?? null;
}

/** The text, or the document into which a later step has put it. */
function wholeOf(key: string, results: JsonRecord): string {
  const text = readable(key, results[key]) ?? '';
  const keys = Object.keys(results);
  const later = keys
    .slice(keys.indexOf(key) + 1)
    .flatMap((each) => readable(each, results[each]) ?? []);
  const holdsIt = (each: string) => isProse(each) && !each.startsWith('<') && each.includes(text);
  return longest(later.filter(holdsIt)) ?? text;
}

function readable(key: string, value: unknown): string | undefined {
  if (typeof value !== 'string' || value.startsWith('data:')) return undefined;
  if (key.startsWith('__') || key.endsWith('Path') || IGNORED.has(key)) return undefined;
  const text = value.trim();
  return text.length >= 2 ? text : undefined;
}

const MIN_PROSE_LENGTH = 20;
/** Blanks for each character. Data has fewer than sentences. */
const MIN_PROSE_BLANKS = 0.04;
/** As much as it takes to tell sentences from data. */
const SAMPLE_LENGTH = 10_000;

function isProse(text: string): boolean {
  if (text.length < MIN_PROSE_LENGTH) return false;
  if (['{}', '[]'].includes(`${text.at(0)}${text.at(-1)}`)) return false;
  const beginning = text.slice(0, SAMPLE_LENGTH);
  return (beginning.match(/\s+/g)?.length ?? 0) / beginning.length > MIN_PROSE_BLANKS;
}

const longest = (texts: readonly string[]): string | undefined =>
  texts.reduce<string | undefined>(
    (best, text) => (best === undefined || text.length > best.length ? text : best),
    undefined,
  );
