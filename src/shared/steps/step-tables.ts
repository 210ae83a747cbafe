import { STEP_TYPES, type StepType } from '#shared/step-types';
import type { StepContract, StepFacts } from '#shared/steps/step-facts';
import { STEPS } from '#shared/steps/steps';

/** Single facts of all types of step, for those who need nothing else of them. */

function tableOf<Fact>(
  factOf: (facts: StepFacts) => Fact | undefined,
): Readonly<Partial<Record<StepType, Fact>>> {
  const table: Partial<Record<StepType, Fact>> = {};
  for (const type of STEP_TYPES) {
    const fact = factOf(STEPS[type]);
    if (fact !== undefined) table[type] = fact;
  }
  return table;
}

/** What each type of step asks of its inputs. A type that accepts anything is not listed. */
export const STEP_INPUT_VALIDATORS = tableOf((facts) => facts.validate ?? undefined);

/** Seconds that a step of a type gets at least, however short its own time-out is set. */
export const STEP_TIMEOUT_MINIMUM_BY_TYPE = tableOf((facts) => facts.minimumSeconds);

/** Inputs that may name a result without braces. */
export const directResultInputKeys = tableOf((facts) => facts.bareReferences);

const contracts = STEP_TYPES.map((type) => [type, STEPS[type].contract]);

/** Every type of step, in the order in which models read about them. */
export const STEP_CONTRACTS: Readonly<Record<StepType, StepContract>> =
  Object.fromEntries(contracts);

/** The catalogue as a text for a model that writes or mends workflows. */
export function formatStepContractsPrompt(): string {
  const entries = Object.values(STEP_CONTRACTS).flatMap((contract) => {
    const outputs = contract.outputs.map(
      ({ key, type, description }) => `results.${key} (${type}: ${description})`,
    );
    return [
      `- **${contract.type}** (${contract.title}): ${contract.description}`,
      `  - Inputs: ${JSON.stringify(contract.inputs)}`,
      `  - Produced Outputs: ${outputs.join(', ') || 'none'}`,
    ];
  });
  return ['# Authoritative Step Catalogue & Output Contracts', ...entries].join('\n');
}
