/*
 * Goes through the entries of a source, renders the same template for each and stores the outcomes
 * as one list in the order of the entries. Each round sees the results of the run plus a few
 * `__each_` names that exist for that round alone. The list is stored after the last round, so a
 * failure on the way leaves no partial list behind.
 */
import { plainText } from '#shared/workflow/json-value';

import { truncateInline } from '../../step-kit/configuration-preview';
import { coerceValue } from '../../step-kit/input-values';
import { stepOutputKey } from '../../step-kit/result-keys';
import { pauseWithRun } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { renderTemplate } from '../../step-kit/templates/render-template';
import { createBreather } from '../support/main-loop';
import { resolveIterableSource } from './iterable-source';

/** Renders one template for each entry of a list or an object. */
export const handler: StepHandler = {
  type: 'FOREACH',
  async execute(step, context) {
    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    const { expression, entries, count } = resolveIterableSource(inputs, context, 'ForEach');
    const outputKey = stepOutputKey(step, 'foreachResults');
    if (entries.length === 0) {
      log.warn(`ForEach: source "${expression}" is empty or not iterable — writing empty results.`);
      bag.results[outputKey] = [];
      return;
    }
    log.info(`ForEach: iterating over ${count} from "${expression}"…`);

    // Taken unrendered from the step, because the `__each_` names get their values only inside the
    // loop.
    const template = plainText(step.inputs.template);
    const breathe = createBreather(context);
    const rendered: unknown[] = [];
    // For an object `{ a: 1 }` the item is `{ key: 'a', value: 1 }`, and `__each_key` and
    // `__each_value` hold `a` and 1. Entries of a list have no key, so those two names are left
    // out.
    for (const [index, { item, key, value }] of entries.entries()) {
      await breathe();
      await pauseWithRun(context);
      // Seen by this template alone: another loop may be running in a lane beside this one.
      const results = {
        ...bag.results,
        __each_item: item,
        __each_index: index,
        __each_total: entries.length,
        ...(key !== undefined && { __each_key: key, __each_value: value }),
      };
      const text = renderTemplate(template, { ...context, bag: { ...bag, results } });
      rendered.push(coerceValue(text));
    }
    bag.results[outputKey] = rendered;
    log.info(`ForEach complete: ${rendered.length} result(s) → results.${outputKey}.`);
  },
  summary: (settings) => ({
    source: settings.shown('source', '(no source)'),
    outputKey: settings.key('outputKey', 'foreachResults'),
    template: truncateInline(settings.shown('template'), 120),
  }),
};
