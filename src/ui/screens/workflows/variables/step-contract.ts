/*
 * Works out which variables a step reads and which results it publishes, and puts both into words
 * for a tooltip. Reads come from the catalog entry of the step's type, joined with the results
 * that the step's own inputs refer to. Answers are cached by step object, so a step edited in
 * place would keep its old contract.
 */
import type { StepType } from '#shared/step-types';
import type { WorkflowStep } from '#shared/workflow/definition';
import { collectStepInputResultRefs } from '#shared/workflow/result-references';
import { stepResultKeys } from '#shared/workflow/step-result-keys';

import { isControlType } from '../editing/step-lifecycle';
import { stepMeta } from '../step-catalog/step-catalog';
import { type VariableItem, variableItem } from './variable-group';

/** What a step reads and what it gives. */
export interface StepDataContract {
  readonly reads: readonly VariableItem[];
  readonly produces: readonly VariableItem[];
}

/** Every card asks. A step that changes is a new object, so that an answer holds for good. */
const contracts = new WeakMap<WorkflowStep, StepDataContract>();

export function contractFor(step: WorkflowStep): StepDataContract {
  // The weak map holds no step alive: an entry can go once its step is no longer used.
  const known = contracts.get(step);
  if (known) return known;
  const contract = { reads: readsOf(step), produces: resultsOf(step) };
  contracts.set(step, contract);
  return contract;
}

/** What steps of this type read, and the results that this one names. */
function readsOf(step: WorkflowStep): VariableItem[] {
  const usual = usualReads(step.type);
  const tokens = collectStepInputResultRefs(step).map(({ reference }) => `results.${reference}`);
  // Drops repeats and what the type already lists, so a result named in two texts appears once.
  const named = [...new Set(tokens)].filter((name) => !usual.some(({ token }) => token === name));
  return [...usual, ...named.map((token) => variableItem(token, 'Named in its settings'))];
}

export function usualReads(type: StepType): VariableItem[] {
  const { reads = '', furtherReads = {} } = stepMeta(type);
  const hints = new Map<string, string>();
  // The order matters: the first hint for a token stays, so one listed in reads keeps 'Consumed by
  // this step' even when furtherReads has it too.
  for (const [tokens, hint] of [
    [reads, 'Consumed by this step'] as const,
    ...Object.entries(furtherReads),
  ]) {
    for (const token of tokens.split(',').map((part) => part.trim())) {
      // Splitting an empty text gives one empty part, which is skipped here.
      if (token && !hints.has(token)) hints.set(token, hint);
    }
  }
  return Array.from(hints, ([token, hint]) => variableItem(token, hint));
}

/**
 * These tokens are bare keys such as total, while the named reads carry the prefix, as in
 * results.total.
 */
const resultsOf = (step: WorkflowStep) =>
  stepResultKeys(step).map((key) => variableItem(key, `Published by "${step.name}"`));

/** The contract in a few lines, for a tooltip. */
export function nodeContractTitle(step: WorkflowStep): string {
  const { reads, produces } = contractFor(step);
  const listed = (names: readonly string[]) => names.join(', ') || 'None';
  const lines = [
    `Inputs: ${listed(reads.map(({ token }) => token))}`,
    `Outputs: ${listed(produces.map(({ token }) => token))}`,
  ];
  if (isControlType(step.type)) {
    // A lane with an empty label shows its kind, such as 'when'.
    const lanes = (step.branches ?? []).map(({ label, kind }) => label || kind);
    lines.push(`Branches: ${listed(lanes)}`);
  }
  // Counts the steps directly in the body, not those nested deeper.
  if (step.type === 'LOOP_STEPS') lines.push(`Loop body: ${step.loopBody?.length ?? 0} step(s)`);
  return lines.join('\n');
}
