/*
 * Runs the rules of a mapping step in order and stores each value in the results of the run.
 * Before the first rule, the source data can be compared with the layout saved in the step; a
 * mismatch either stops the step or is only logged. Keys are rendered and cleaned before their
 * values are evaluated by `evaluateMapping`. The default source is shared with the preview, so
 * both look in the same place when no expression is given.
 */
import { NonRetryableError } from '#shared/errors';
import {
  compareMappingSchemas,
  DATA_MAPPING_MAX_RULES,
  inferMappingSchema,
  normalizeMappingRules,
  normalizeMappingSchema,
} from '#shared/steps/data/mapping-rules';
import { counted } from '#shared/text/counted';
import { plainText } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import type { StepContext } from '#shared/workflow/step-context';

import type { StepHandler } from '../../step-kit/step-handler';
import { lookupTemplateValue, renderTemplate } from '../../step-kit/templates/render-template';
import { createBreather } from '../support/main-loop';
import { evaluateMapping, pathOf, UnfitValueError } from './evaluate-mapping';

export const DEFAULT_SOURCE = 'input.params';

/** Turns earlier data into named results. Each rule sees what the rules before it have written. */
export const handler: StepHandler = {
  type: 'DATA_MAPPING',
  async execute({ inputs }, context) {
    const { bag, log } = context;
    const rules = normalizeMappingRules(inputs.mappings);
    if (rules.length > DATA_MAPPING_MAX_RULES) {
      // Trying again can't shorten the list, hence an error that rules out a retry.
      throw new NonRetryableError(
        `Data Mapping supports at most ${DATA_MAPPING_MAX_RULES} target rules.`,
      );
    }
    if (rules.length === 0) {
      log.warn('Data Mapping step has no mappings configured — nothing written to results.');
      return;
    }
    const { schemaMode } = inputs;
    // Any other mode skips the comparison. In strict mode a problem throws before a rule has run,
    // so the results stay untouched.
    if (schemaMode === 'warn' || schemaMode === 'strict') {
      const problem = contractProblem(inputs, context);
      if (problem && schemaMode === 'strict') throw new Error(problem);
      if (problem) log.warn(problem);
    }

    const breathe = createBreather(context);
    const written: string[] = [];
    for (const rule of rules) {
      // The key may itself be a template. If nothing is left of it, the rule is skipped without
      // being evaluated.
      const key = cleanResultKey(renderTemplate(rule.key, context));
      if (!key) continue;
      // Awaited one at a time because a later rule may read this result. If a rule fails, the
      // values stored before it stay.
      bag.results[key] = await evaluateMapping(rule, key, context, breathe).catch(
        (error: unknown) => {
          // Only a value that doesn't fit gets the wording meant for a step; other errors, such as
          // a cancellation, must keep their type.
          throw error instanceof UnfitValueError ? new Error(error.inStep) : error;
        },
      );
      written.push(`results.${key}`);
    }
    if (written.length === 0) {
      log.warn('Data Mapping: all mapping keys were empty after rendering — nothing written.');
    } else {
      log.info(`Data Mapping wrote ${written.length} value(s): ${written.join(', ')}.`);
    }
  },
  summary: ({ inputs: { mappings } }) => ({ variables: mappingList(mappings) }),
};

/** What is wrong with the source data, by the layout that the step was made for. */
function contractProblem(
  { sourceSchema, sourceExpression }: Readonly<Record<string, unknown>>,
  context: StepContext,
): string | undefined {
  // No saved layout means nothing to compare, while one that can't be normalized is itself
  // reported as a problem.
  if (sourceSchema == null) return undefined;
  const expected = normalizeMappingSchema(sourceSchema);
  if (!expected) return 'Data Mapping source contract is invalid or exceeds its safety limits.';
  const path = pathOf(plainText(sourceExpression)) || DEFAULT_SOURCE;
  const actual = inferMappingSchema(lookupTemplateValue(path, context), expected);
  const { compatible, breaking } = compareMappingSchemas(expected, actual);
  return compatible ? undefined : `Data Mapping source contract changed: ${breaking.join(' ')}`;
}

function mappingList(mappings: unknown): string {
  const rules: readonly unknown[] = Array.isArray(mappings) ? mappings : [];
  const count = counted(rules.length, 'mapping');
  // `Object(rule)` lets a null entry show as `results.?` instead of throwing. Seven mappings show
  // the first five targets and then an ellipsis.
  const targets = rules.slice(0, 5).map((rule) => `results.${plainText(Object(rule).key ?? '?')}`);
  if (targets.length === 0) return count;
  return `${count} → ${targets.join(', ')}${rules.length > 5 ? ', …' : ''}`;
}
