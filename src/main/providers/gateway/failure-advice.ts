import {
  isConnectivityError,
  isRateLimitError,
  isWorkerTimeoutError,
  saysModelIsGone,
} from '#shared/ai/failure-class';

import type { ProviderAttemptFailure } from './attempt-failure';

const MOST_SENTENCES = 3;

/** What a provider's own words mean, and what helps. The first that they fit says it. */
const ADVICE: readonly (readonly [
  fits: (message: string, model: string) => boolean,
  advice: string,
])[] = [
  [
    (message) => /\berror 40[13]:/.test(message),
    'turned the request away. Check the key and the rights of this agent on the Agents page.',
  ],
  [
    (message, model) => model !== '' && saysModelIsGone(message, model),
    'no longer has the chosen model. Choose another one on the Agents page.',
  ],
  [
    isRateLimitError,
    'takes no more requests for now. Wait a little, check its plan, or choose another agent.',
  ],
  [
    (message) => /context.?(?:length|window)|too many tokens|reduce the length/i.test(message),
    'cannot read this much at once. Shorten the request, or choose a model that reads more.',
  ],
  [isWorkerTimeoutError, 'did not answer in time. Try again, or choose a faster model.'],
  [
    isConnectivityError,
    'cannot be reached. Check that it is running and that this machine is online, then try again.',
  ],
];

/** Says to the user why nobody answered, without the providers' own words. */
export function adviseOn(failures: readonly ProviderAttemptFailure[]): string {
  const sentences = new Set(failures.map(adviseOnOne));
  return [...sentences].slice(0, MOST_SENTENCES).join(' ');
}

function adviseOnOne({ provider, message }: ProviderAttemptFailure): string {
  const { providerName, model } = provider;
  const advice = ADVICE.find(([fits]) => fits(message, model ?? ''))?.[1];
  if (advice) return `${providerName} ${advice}`;
  const isSentence = /^[A-Z][^{}<>]*\.$/.test(message) && !/\berror\b.*:/.test(message);
  return isSentence
    ? message
    : `${providerName} could not answer. Try again, or choose another agent. The details are in Settings → Logs.`;
}
