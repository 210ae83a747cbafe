/*
 * Turns the failures of a chain into a short text for the user. Each failure becomes one sentence,
 * equal sentences are merged, and the first three are joined in the order of the attempts.
 */
import { adviceFor } from '#shared/ai/failure-advice';
import { providerLabel, serviceName } from '#shared/ai/provider-label';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

interface Attempt {
  readonly provider: Pick<ResolvedProvider, 'providerName' | 'model'> &
    Partial<Pick<ResolvedProvider, 'baseUrl'>>;
  readonly message: string;
}

const MOST_SENTENCES = 3;

/** Says to the user why nobody answered, without the providers' own words. */
export function adviseOn(failures: readonly Attempt[]): string {
  const sentences = new Set(failures.map(adviseOnOne));
  return [...sentences].slice(0, MOST_SENTENCES).join(' ');
}

function adviseOnOne({ provider, message }: Attempt): string {
  const name = providerLabel(provider);
  const advice = adviceFor(message, provider.model ?? '');
  if (advice) return `${name} ${advice}`;
  // A message that is already a sentence may pass as it is. "OPENAI error 500: oops." ends like
  // one, but the word "error" with a later colon marks it as raw output.
  const isSentence = /^[A-Z][^{}<>]*\.$/.test(message) && !/\berror\b.*:/.test(message);
  return isSentence
    ? message.replace(serviceName(provider), name)
    : `${name} could not answer. Try again, or choose another agent. The details are in Settings → Logs.`;
}
