import { startOf } from '#shared/text/start-of';

/** The text, or its first `max` characters and a line that says how much is missing. */
export const truncate = (text: string, max: number): string =>
  text.length > max ? `${startOf(text, max)}\n…[truncated ${text.length - max} chars]` : text;

export const indent = (text: string): string => text.replace(/^/gm, '  | ');

export const inSingleBlanks = (text = ''): string => text.trim().replace(/\s+/g, ' ');

const SHOWN_CHARS = 160;
/** The beginning of what a model wrote, to name it in a sentence. */
export const shorten = (text = ''): string => truncate(text, SHOWN_CHARS);

const IMMUTABLE_REFUSAL_MARKER = 'is permanently read-only';

/** What the agent reads when it tries to change the requirements of its work. */
export function immutablePathRefusal(path: string, described: string): string {
  const kind = /(^|[\\/])specs?[\\/]|^specs/i.test(path) ? 'specification' : 'skill';
  return [
    `Agentic coding blocked ${described} because "${path}" is a ${kind} document and ${IMMUTABLE_REFUSAL_MARKER}.`,
    'This will never succeed — retrying it with a different action (patch_file, delete_file, rename_file) will be refused the same way.',
    `The ${kind} states the requirements; your job is to implement them in the project's canonical source files.`,
    'Use patch_file on the relevant existing implementation file (normally under "src/"), or write_file only when that declared deliverable does not exist. Never create a parallel copy of the app. Do not edit, tick off, or annotate the requirements.',
  ].join(' ');
}

export const isImmutableRefusal = (message: string): boolean =>
  message.includes(IMMUTABLE_REFUSAL_MARKER);
