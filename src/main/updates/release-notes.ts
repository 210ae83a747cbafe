import { startOf } from '#shared/text/start-of';
import { isRecord, parseJson, plainText } from '#shared/workflow/json-value';

export const MAX_RELEASE_NOTE_LINES = 6;
export const MAX_RELEASE_NOTE_CHARS = 140;

/** Lines for machines and reviewers, which the notes of a release may carry along. */
const RELEASE_NOTE_TRAILERS = [
  'co-authored-by:',
  'signed-off-by:',
  'generated with',
  'refs #',
  'closes #',
  'reviewed-by:',
  'change-id:',
];

/** The notes of a manifest: a list, the `highlights` of a record, or one text. */
export function readReleaseNotes(notes: unknown): string[] {
  const value = typeof notes === 'string' ? (parseJson(notes) ?? notes) : notes;
  const lines = isRecord(value) ? value['highlights'] : value;
  if (Array.isArray(lines)) return lines.map(plainText);
  if (notes == null) return [];
  return [typeof notes === 'string' ? notes : JSON.stringify(notes)];
}

/** The lines that tell the user something, short enough to be read. Never empty. */
export function presentUpdateNotes(lines: readonly string[]): string[] {
  const shown = lines
    .flatMap((line) => line.split(/\r\n|[\r\n]/))
    .map((line) => line.replace(/^[-*•]\s*/, '').trim())
    .filter((line) => line && !isTrailer(line.toLowerCase()))
    .slice(0, MAX_RELEASE_NOTE_LINES)
    .map(shortened);
  return shown.length > 0 ? shown : ['A new Orvane desktop version is available.'];
}

const isTrailer = (line: string): boolean =>
  RELEASE_NOTE_TRAILERS.some((trailer) => line.startsWith(trailer));

const shortened = (line: string): string =>
  line.length > MAX_RELEASE_NOTE_CHARS
    ? `${startOf(line, MAX_RELEASE_NOTE_CHARS - 1).trimEnd()}…`
    : line;
