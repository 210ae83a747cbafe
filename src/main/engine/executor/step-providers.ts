/*
 * Orders the AI providers that a step may use, the preferred one first. A provider named in the
 * step's metadata is moved or added to the front of the run's chain, and a model named there
 * replaces the model of the first entry. When the chain is empty, the step either fails with a
 * reason or gets the empty list, depending on what was asked for.
 */
import { stepRequiresAi } from '#shared/ai-requirement';
import { isOnThisComputer } from '#shared/ai/provider-defaults';
import { providerLabel } from '#shared/ai/provider-label';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { NonRetryableError } from '#shared/errors';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';

import { providerService } from '../../providers/provider-service';

/**
 * The providers of a step that chose its own provider or model; otherwise those of the run, which
 * somebody may have given an agent of their choice.
 */
export function stepProviders(
  step: WorkflowStep,
  chain: readonly ResolvedProvider[],
  chosenForRun?: string | null,
): readonly ResolvedProvider[] {
  const providerId = plainText(step.metadata.providerId).trim();
  const model = plainText(step.metadata.model).trim();
  const ordered = providerId ? preferring(providerId, chain) : chain;
  const [first, ...others] = ordered;
  // The model applies to the first provider alone; the fallbacks behind it keep their own.
  if (first) return model ? [{ ...first, model }, ...others] : ordered;
  if (chosenForRun && stepRequiresAi(step)) {
    throw new NonRetryableError(whyItCannotWork(chosenForRun));
  }
  // Without a chosen model the empty list is a valid answer, so that a step without AI can still
  // run.
  if (!model) return ordered;
  throw new Error('This step selects an AI model, but no active AI provider is available.');
}

function whyItCannotWork(id: string): string {
  const chosen = providerService.resolve(id);
  if (!chosen) {
    return 'The agent selected for this task has been removed. Select another one, and run the task again.';
  }
  return chosen.model
    ? 'The selected model is not classified for automation. Edit the Agent classification or choose a matching model.'
    : `The selected agent (${providerLabel(chosen)}) has no model. Test it on the Agents page and choose one that answers, or select another agent.`;
}

function preferring(id: string, chain: readonly ResolvedProvider[]): readonly ResolvedProvider[] {
  const isChosen = (provider: ResolvedProvider) => provider.id === id;
  // A run that stays on this computer has no others in its chain, but a step may name one.
  const chosen =
    chain.find(isChosen) ?? providerService.resolveForPurpose('automation', id).find(isChosen);
  if (!chosen) {
    throw new Error(
      `The AI provider selected for this step (${id}) is no longer active or available. Choose another agent in the workflow editor before running it.`,
    );
  }
  const others = chain.filter((provider) => provider !== chosen);
  // A choice on this computer keeps only fallbacks that are there too: with a chain of remote A,
  // local B and local C, choosing B gives B, C, while choosing A gives A, B, C.
  return [chosen, ...(isOnThisComputer(chosen) ? others.filter(isOnThisComputer) : others)];
}
