/*
 * Sorts the failures of single model attempts into classes and, once a whole chain has failed,
 * turns them into the one error that is thrown. The class has two uses: its next step steers the
 * failover loop while the chain is being tried, and its kind decides at the end between a pause
 * and a final answer. A RateLimitError asks the caller to come back later, and a NoAnswerError
 * ends the call with a log text and advice for the user.
 */
import {
  isConnectivityError,
  isHostUnreachableError,
  isNoCreditError,
  isPermanentProviderError,
  isRateLimitError,
  isWorkerTimeoutError,
} from '#shared/ai/failure-class';
import { serviceName } from '#shared/ai/provider-label';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { startOf } from '#shared/text/start-of';
import type { WorkerOperation } from '#shared/worker-calls/operations';

import { adviseOn } from './failure-advice';
import {
  DEFAULT_RATE_LIMIT_MAX_WAIT_MIN,
  formatWait,
  RATE_LIMIT_SHORT_WAIT_MS,
  RateLimitError,
} from './rate-limit';

/** Why one model of one provider gave no answer. */
export interface ProviderAttemptFailure {
  /** With the model that was tried. */
  readonly provider: ResolvedProvider;
  /**
   * Read again by chainFailure: only if all kinds are "rate-limit" can there be a pause, and only
   * if all are "permanent" is the error final.
   */
  readonly kind: 'permanent' | 'rate-limit' | 'transient';
  readonly message: string;
  /** Of a rate limit. */
  readonly retryAfterMs?: number;
}

/** Nobody in a chain answered. The message tells every attempt, for the log and for callers. */
export class NoAnswerError extends Error {
  override readonly name = 'NoAnswerError';

  constructor(
    message: string,
    /** For the user: what happened, and what to do. */
    readonly advice: string,
    /** Whether everybody would fail again in the same way, such as for a key that was refused. */
    readonly isFinal = false,
  ) {
    super(message);
  }
}

interface FailureClass {
  readonly kind: ProviderAttemptFailure['kind'];
  /** Whom to ask next. The same model gets a few attempts. */
  readonly next: 'same model' | 'next model' | 'next provider';
}

/** The first that the text of a failure fits decides. */
const FAILURE_CLASSES: readonly (readonly [fits: (message: string) => boolean, FailureClass])[] = [
  [isNoCreditError, { kind: 'permanent', next: 'next provider' }],
  [isPermanentProviderError, { kind: 'permanent', next: 'next model' }],
  [isRateLimitError, { kind: 'rate-limit', next: 'next provider' }],
  [isHostUnreachableError, { kind: 'transient', next: 'next provider' }],
  [isWorkerTimeoutError, { kind: 'transient', next: 'next model' }],
  [isConnectivityError, { kind: 'transient', next: 'next model' }],
];

export function classifyFailure(message: string): FailureClass {
  // Order matters, because a text may fit several tests. One that both isNoCreditError and
  // isRateLimitError accept counts as permanent, so nobody waits for a limit that time won't lift.
  const found = FAILURE_CLASSES.find(([fits]) => fits(message));
  // An unknown failure counts as passing, so the same model is asked again until its attempts are
  // used up.
  return found?.[1] ?? { kind: 'transient', next: 'same model' };
}

/** What a caller learns when nobody in the chain answered. */
export function chainFailure(
  chain: readonly ResolvedProvider[],
  failures: readonly ProviderAttemptFailure[],
  op: WorkerOperation,
  mayPause: boolean,
): Error {
  // One provider can leave several failures, one for each of its models, so the lengths are
  // compared as well. In a chain of two, a rate limit and a timeout give false, and the caller
  // gets a NoAnswerError instead of a pause.
  const allLimited =
    failures.length === chain.length && failures.every(({ kind }) => kind === 'rate-limit');
  if (!allLimited) {
    const summary = summarizeFailure(failures);
    return new NoAnswerError(
      `All AI providers failed for "${op}": ${summary}`,
      adviseOn(failures),
      failures.every(({ kind }) => kind === 'permanent'),
    );
  }
  const waits = failures.map(({ retryAfterMs = 0 }) => retryAfterMs);
  // The longest wait counts: 20000 and 45000 give 45000. If the result is 0, as when no failure
  // carries a time, the short default wait takes its place, so a pause never has zero length.
  const waitMs = Math.max(...waits) || RATE_LIMIT_SHORT_WAIT_MS;
  const limits = chain.map(
    ({ rateLimitMaxWaitMinutes }) => rateLimitMaxWaitMinutes ?? DEFAULT_RATE_LIMIT_MAX_WAIT_MIN,
  );
  // The most generous provider sets the limit for the whole chain: 0 and 5 minutes give 300000 ms.
  // With 0 everywhere, no wait above zero fits, which turns the pause off.
  const maxWaitMs = Math.max(0, ...limits) * 60_000;
  // Named only when the chain has a single provider; otherwise the messages speak of all of them.
  const only = chain.length === 1 ? chain.map(agentWithModel)[0] : undefined;
  if (mayPause && waitMs <= maxWaitMs) {
    const who = only ? `${only} is` : 'All configured AI providers are';
    return new RateLimitError(
      `${who} rate-limited - pausing ~${formatWait(waitMs)} before resuming.`,
      waitMs,
    );
  }
  const message = rateLimitFailureMessage(only, waitMs, maxWaitMs);
  // The same sentence serves the log and the user. The error isn't final, since a limit passes
  // with time.
  return new NoAnswerError(message, message);
}

function rateLimitFailureMessage(
  only: string | undefined,
  waitMs: number,
  maxWaitMs: number,
): string {
  const wait = formatWait(waitMs);
  if (!only) {
    return `All configured AI providers are rate-limited right now. Try again in about ${wait}, raise the auto-wait limit, or add another provider on the Providers page to keep working.`;
  }
  const limit =
    maxWaitMs > 0
      ? `The configured auto-wait limit is ${formatWait(maxWaitMs)}.`
      : 'Auto-wait is disabled for this provider.';
  return `The selected AI provider ${only} is rate-limited. Try again in about ${wait}, choose another provider/model, or adjust this provider's RPM/TPM settings. ${limit}`;
}

const MAX_SUMMARY_LENGTH = 180;

function summarizeFailure(failures: readonly ProviderAttemptFailure[]): string {
  const [first] = failures;
  // A lone failure is told in full, without a list of attempts. No failure at all gives an empty
  // text.
  if (!first || failures.length === 1) return first?.message ?? '';
  const attempts = failures.map(({ provider, kind, message }) => {
    const text = message.replace(/\s+/g, ' ').trim();
    // Keeps each attempt within 180 characters: for a text of 200, the first 177 are asked for,
    // which leaves room for the three dots.
    const short =
      text.length > MAX_SUMMARY_LENGTH ? `${startOf(text, MAX_SUMMARY_LENGTH - 3)}...` : text;
    return `${agentWithModel(provider)} ${kind}: ${short}`;
  });
  // The first failure leads with its whole text and comes again, shortened, in the list, so that
  // the list shows the full order of attempts.
  return `${first.message}. Provider attempts: ${attempts.join(' | ')}`;
}

/** "OPENAI (gpt-4o)" */
export function agentWithModel(agent: NamedAgent): string {
  const name = serviceName(agent);
  return agent.model ? `${name} (${agent.model})` : name;
}

type NamedAgent = Pick<ResolvedProvider, 'providerName' | 'model'> &
  Partial<Pick<ResolvedProvider, 'baseUrl'>>;
