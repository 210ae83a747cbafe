/*
 * Merges the contract groups into one catalogue keyed by step type and prints it as text for a
 * prompt. The record type makes the compiler demand an entry for each step type. The order of the
 * spreads sets the order of the printed entries, so moving a group also changes the text.
 */
import type { StepType } from '#shared/step-types';
import { aiContracts } from '#shared/workflow-contracts/ai-contracts';
import { controlContracts } from '#shared/workflow-contracts/control-contracts';
import { dataContracts } from '#shared/workflow-contracts/data-contracts';
import { deliveryContracts } from '#shared/workflow-contracts/delivery-contracts';
import { gitContracts } from '#shared/workflow-contracts/git-contracts';
import { integrationContracts } from '#shared/workflow-contracts/integration-contracts';
import { knowledgeContracts } from '#shared/workflow-contracts/knowledge-contracts';
import type { StepContract } from '#shared/workflow-contracts/step-contract';

/** Every type of step, in the order in which models read about them. */
export const STEP_CONTRACTS: Readonly<Record<StepType, StepContract>> = {
  ...aiContracts,
  ...gitContracts,
  ...integrationContracts,
  ...dataContracts,
  ...knowledgeContracts,
  ...controlContracts,
  ...deliveryContracts,
};

/** The catalogue as a text for a model that writes or mends workflows. */
export function formatStepContractsPrompt(): string {
  const entries = Object.values(STEP_CONTRACTS).flatMap((contract) => {
    // An output `total` of type `number` is printed as `results.total (number: …)`, with the
    // prefix that templates need to read it.
    const outputs = contract.outputs.map(
      ({ key, type, description }) => `results.${key} (${type}: ${description})`,
    );
    // With `flatMap`, these become separate lines in the final join. Without outputs the joined
    // text is empty, so `none` stands in.
    return [
      `- **${contract.type}** (${contract.title}): ${contract.description}`,
      `  - Inputs: ${JSON.stringify(contract.inputs)}`,
      `  - Produced Outputs: ${outputs.join(', ') || 'none'}`,
    ];
  });
  return ['# Authoritative Step Catalogue & Output Contracts', ...entries].join('\n');
}
