import { messageOf } from '#shared/errors';

/**
 * Tries of regular expressions. A pattern can take for ever on a short text, and nothing stops it but
 * the process around it: whoever renders a template that `usesPatterns` sets a time limit from
 * outside, beside the one that every render has.
 */

export const usesPatterns = (template: string) => /\bregex(?:Test|Match)\b/.test(template);

export const PATTERN_TIMEOUT_MESSAGE =
  'A pattern in this template takes too long on its text. Simplify the pattern.';

const ALLOWED_REGEX_FLAGS = 'gimsuy';

export function sanitizeRegexFlags(flags: string): string {
  return [...new Set(flags)].filter((flag) => ALLOWED_REGEX_FLAGS.includes(flag)).join('');
}

export function regexTest(text: string, pattern: string, flags: string): string {
  return withPattern(pattern, flags, (regex) => (regex.test(text) ? 'Match.' : 'No match.'));
}

/** All matches with the flag "g", else the first with its groups. */
export function regexMatch(text: string, pattern: string, flags: string): string {
  return withPattern(pattern, flags, (regex) => {
    if (regex.global) {
      const matches = text.match(regex);
      return matches ? JSON.stringify(matches, null, 2) : 'No matches found.';
    }
    const found = regex.exec(text);
    if (!found) return 'No match found.';
    const [match, ...groups] = found;
    return JSON.stringify({ match, groups, index: found.index }, null, 2);
  });
}

function withPattern(pattern: string, flags: string, run: (regex: RegExp) => string): string {
  let regex: RegExp;
  try {
    regex = new RegExp(pattern, sanitizeRegexFlags(flags));
  } catch (error) {
    return `Invalid pattern: ${messageOf(error)}`;
  }
  return run(regex);
}
