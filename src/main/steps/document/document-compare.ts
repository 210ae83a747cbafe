/*
 * Splits two texts into lines, looks up the lines of each in the other, and publishes those found
 * on one side only, together with a summary. Position plays no part: a line that has moved is no
 * difference.
 */
import { NonRetryableError } from '#shared/errors';
import { lines } from '#shared/steps/input-rules';

import { stepOutputKey } from '../../step-kit/result-keys';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';

/** All are counted, and the first of them listed. */
const MOST_LISTED = 100;

/** Lists the lines that only one of two texts has. */
export const handler: StepHandler = {
  type: 'DOCUMENT_COMPARE',
  async execute(step, context) {
    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    const [before, after] = [lines(inputs.document('before')), lines(inputs.document('after'))];
    // One empty text is allowed: all lines of the other then count as added or removed.
    if (before.length + after.length === 0) {
      throw new NonRetryableError('Document Compare requires before and/or after text.');
    }
    // The same search runs both ways, with the texts swapped.
    const added = missingFrom(before, after);
    const removed = missingFrom(after, before);
    const summary = `${added.length} added line(s), ${removed.length} removed line(s).`;
    const key = stepOutputKey(step, 'documentDiff');
    // The lists are cut but the count is not: 3000 removed lines give 100 entries and a changed of
    // 3000.
    bag.results[key] = {
      added: added.slice(0, MOST_LISTED),
      removed: removed.slice(0, MOST_LISTED),
      changed: added.length + removed.length,
      summary,
    };
    bag.results[`${key}Summary`] = summary;
    log.info(`Document Compare complete: ${summary}`);
  },
  summary: (settings) => ({
    before: settings.shown('before') ? 'configured' : 'empty',
    after: settings.shown('after') ? 'configured' : 'empty',
    outputKey: settings.key('outputKey', 'documentDiff'),
  }),
};

function missingFrom(known: readonly string[], lines: readonly string[]): string[] {
  // A set keeps long texts fast. Repeats in the searched text are each returned, while a line that
  // merely occurs more often than in the other is not.
  const isKnown = new Set(known);
  return lines.filter((line) => !isKnown.has(line));
}
