import { startOf } from '#shared/text/start-of';

const DEFAULT_LENGTH = 12_000;

/** The beginning of a text that is too long for a prompt, with a note that tells the model so. */
export function truncateForPrompt(text: string, length = DEFAULT_LENGTH): string {
  return text.length > length
    ? `${startOf(text, length)}\n\n[truncated ${text.length - length} characters]`
    : text;
}
