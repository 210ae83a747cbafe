import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';

/** The providers of a step that chose its own provider or model; otherwise those of the run. */
export function stepProviders(
  { metadata }: WorkflowStep,
  chain: readonly ResolvedProvider[],
): readonly ResolvedProvider[] {
  const providerId = plainText(metadata.providerId).trim();
  const model = plainText(metadata.model).trim();
  const ordered = providerId ? preferring(providerId, chain) : chain;
  if (!model) return ordered;
  const [first, ...others] = ordered;
  if (!first) {
    throw new Error('This step selects an AI model, but no active AI provider is available.');
  }
  return [{ ...first, model }, ...others];
}

function preferring(id: string, chain: readonly ResolvedProvider[]): readonly ResolvedProvider[] {
  const chosen = chain.find((provider) => provider.id === id);
  if (!chosen) {
    throw new Error(
      `The AI provider selected for this step (${id}) is no longer active or available. Choose another agent in the workflow editor before running it.`,
    );
  }
  return [chosen, ...chain.filter((provider) => provider !== chosen)];
}
