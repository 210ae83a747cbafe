import { adviceFor } from '#shared/ai/failure-advice';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

interface Attempt {
  readonly provider: Pick<ResolvedProvider, 'providerName' | 'model'>;
  readonly message: string;
}

const MOST_SENTENCES = 3;

/** Says to the user why nobody answered, without the providers' own words. */
export function adviseOn(failures: readonly Attempt[]): string {
  const sentences = new Set(failures.map(adviseOnOne));
  return [...sentences].slice(0, MOST_SENTENCES).join(' ');
}

function adviseOnOne({ provider, message }: Attempt): string {
  const { providerName, model } = provider;
  const advice = adviceFor(message, model ?? '');
  if (advice) return `${providerName} ${advice}`;
  const isSentence = /^[A-Z][^{}<>]*\.$/.test(message) && !/\berror\b.*:/.test(message);
  return isSentence
    ? message
    : `${providerName} could not answer. Try again, or choose another agent. The details are in Settings → Logs.`;
}
