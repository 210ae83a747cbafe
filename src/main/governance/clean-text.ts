// oxlint-disable-next-line no-control-regex -- control characters are what it looks for
const CONTROL_CHARACTERS = /[\x00-\x1f\x7f]+/g;

/** A text for one line of a log: no control characters, and no more than it may have. */
export const cleanText = (text: string, limit = 8192): string =>
  text.replace(CONTROL_CHARACTERS, ' ').trim().slice(0, limit);
