/*
 * Runs the steps of a loop body once for each entry of a source, one round after the other, and
 * collects what each round returns. The rounds themselves are carried out by
 * `context.executeLoopIteration`, which only some contexts offer. The list is stored once all
 * rounds are done.
 */
import { ENGINE_DEFAULTS } from '#shared/engine-defaults';
import { NonRetryableError } from '#shared/errors';
import type { JsonRecord } from '#shared/workflow/json-value';

import { stepOutputKey } from '../../step-kit/result-keys';
import { pauseWithRun } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { resolveIterableSource } from './iterable-source';

export const handler: StepHandler = {
  type: 'LOOP_STEPS',
  async execute(step, context) {
    const { bag, log } = context;
    const { name, loopBody = [] } = step;
    const source = resolveIterableSource(new StepInputs(step.inputs, context), context, 'Loop');
    const { expression, entries, count } = source;
    const key = stepOutputKey(step, 'loopResults');
    // Comes before the checks below, so an empty source succeeds even when the loop has no steps.
    if (entries.length === 0) {
      log.warn(`Loop: source "${expression}" is empty or not iterable — writing empty results.`);
      bag.results[key] = [];
      return;
    }
    if (loopBody.length === 0)
      throw new NonRetryableError(`Loop step "${name}" has no steps to run per item.`);
    if (!context.executeLoopIteration) {
      throw new NonRetryableError(
        'Loop steps are available only during a persisted workflow task run.',
      );
    }

    log.info(`Loop: iterating over ${count} from "${expression}"…`);
    const rounds: JsonRecord[] = [];
    // Only `item` is passed on. For an entry of an object it holds both key and value, so nothing
    // is lost.
    for (const [index, { item }] of entries.entries()) {
      await pauseWithRun(context);
      const results = await context.executeLoopIteration(step, item, index, entries.length);
      // Takes the loop's own variables out, so that a stored round does not repeat its item, index
      // and total.
      const { __each_item, __each_index, __each_total, ...round } = results;
      rounds.push(round);
      log.info(`Loop "${name}": iteration ${index + 1}/${entries.length} complete.`);
    }
    bag.results[key] = rounds;
    log.info(`Loop complete: ${entries.length} iteration(s) → results.${key}.`);
  },
  summary: (settings) => ({
    source: settings.shown('source', '(no source)'),
    outputKey: settings.key('outputKey', 'loopResults'),
    steps: `${settings.step.loopBody?.length ?? 0} step(s) per item`,
  }),
  // Minutes to seconds: a workflow limit of 30 gives 1800. A limit of 0 or none takes the default.
  neededSeconds: (_step, { workflow }) =>
    (workflow.timeoutMinutes || ENGINE_DEFAULTS.workflowTimeoutMinutes) * 60,
};
