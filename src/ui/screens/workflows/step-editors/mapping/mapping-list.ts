import { isDraft, original } from 'immer';

import { type MappingRule, normalizeMappingRules } from '#shared/steps/data/mapping-rules';
import type { WorkflowStep } from '#shared/workflow/definition';
import { stableJson } from '#shared/workflow/stable-json';

import type { Change } from '../../editing/workflow-editing';

type WritableRule = { -readonly [Field in keyof MappingRule]: MappingRule[Field] };

export const EMPTY_RULE: MappingRule = { key: '', value: '', type: 'auto', required: false };

/** Changes the rules of a step. Whatever form they had, they are stored as a complete list. */
export function changeRules(change: Change<WritableRule[]>): Change<WorkflowStep> {
  return ({ inputs }) => {
    const stored = inputs['mappings'];
    // The history knows typing by its change of a single text, so a list in order is written into.
    if (Array.isArray(stored) && isInOrder(isDraft(stored) ? original(stored) : stored)) {
      return change(stored);
    }
    const rules = normalizeMappingRules(stored);
    change(rules);
    inputs['mappings'] = rules;
  };
}

const isInOrder = (list: unknown) => stableJson(list) === stableJson(normalizeMappingRules(list));
