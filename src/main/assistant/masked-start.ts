import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { startOf } from '#shared/text/start-of';

/** Behind the cut, so that a secret that begins before it is found as a whole. */
const LOOK_AHEAD = 10_000;

/** The beginning of a text, for a model. Texts can be far longer than anybody wants to look through. */
export const maskedStart = (text: string, maxChars: number): string =>
  startOf(redactSensitiveData(text.slice(0, 2 * maxChars + LOOK_AHEAD)), maxChars);
