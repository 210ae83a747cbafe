import type { z } from 'zod';

import { counted } from '#shared/text/counted';

/** What fills a text or a list, as people count it. A number has no such units. */
const UNITS: Partial<Record<string, string>> = { string: 'character', array: 'entry' };

/** What is wrong with an input, for whoever typed it. The rest reads well enough as the library says it. */
export function faultInWords(issue: z.core.$ZodRawIssue): string | undefined {
  const unit = 'origin' in issue ? UNITS[String(issue.origin)] : undefined;
  if (issue.code === 'invalid_type') {
    return issue.input === undefined || issue.input === null ? 'This is missing.' : undefined;
  }
  if (issue.code === 'too_small') {
    const { minimum, inclusive = true } = issue;
    const bound = inclusive ? 'at least' : 'more than';
    if (!unit) return `This must be ${bound} ${minimum.toLocaleString('en')}.`;
    return minimum === 1
      ? 'This is missing.'
      : `This needs at least ${counted(Number(minimum), unit)}.`;
  }
  if (issue.code === 'too_big') {
    const { maximum } = issue;
    if (!unit) return `This must be at most ${maximum.toLocaleString('en')}.`;
    return `This may have at most ${counted(Number(maximum), unit)}.`;
  }
  return undefined;
}
