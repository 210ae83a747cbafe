/*
 * Gets the model's answer for one turn and estimates what it cost. `ask` wraps a loop that waits
 * and repeats on rate limits, and it alone decides which errors end the turn: a cut answer becomes
 * undefined, others are thrown on. The token sums and the count of waits belong to the object, so
 * one instance has to serve the whole session.
 */
import { agentActionJsonSchema } from '#shared/agent/actions';
import { isCutAnswerError } from '#shared/ai/failure-class';
import { messageOf } from '#shared/errors';

import { formatWait, RateLimitError } from '../../providers/gateway/rate-limit';
import { cancellableSleep } from '../../core/cancellable-sleep';
import { modelImages } from '../../step-kit/step-gateway';
import { failIfStopped } from '../../step-kit/run-turn';
import { createAgentStreamLogger } from '../activity/stream-logger';
import { logAgent } from '../log-agent';
import { estimateTokens } from './history';
import type { SessionSetup } from './session-setup';
import { trace } from './trace';

/**
 * Shared by all turns, since the count is not reset. After 24 waits the next rate limit is thrown
 * like any other error.
 */
const MAX_RATE_LIMIT_WAITS = 24;

interface ModelAnswer {
  /** Undefined for one that was longer than the model can write: no action has its end. */
  readonly answer: string | undefined;
  /** Of this turn. */
  readonly tokens: number;
}

/** Asks for one action after the other, and counts what that costs. */
export class ModelTurns {
  #rateLimitWaits = 0;
  #inputTokens = 0;
  #outputTokens = 0;

  constructor(
    private readonly setup: SessionSetup,
    private readonly maxIterations: number,
  ) {}

  async ask(turn: number): Promise<ModelAnswer> {
    const { context, history } = this.setup;
    const progress = {
      iteration: turn,
      maxIterations: this.maxIterations,
      remainingSteps: this.maxIterations - turn,
    };
    // Taken before the first attempt, so the measured time of a turn includes the waits for rate
    // limits.
    const startedAt = performance.now();
    const elapsed = () => Math.round(performance.now() - startedAt);
    let answer: string | undefined;
    try {
      answer = await this.#askPatiently(turn);
    } catch (error) {
      if (!isCutAnswerError(messageOf(error))) {
        const errorType = error instanceof Error ? error.name : 'Error';
        const failure = { ...progress, errorType };
        trace(context, 'model', `Model turn ${turn} failed`, 'error', failure, {
          durationMs: elapsed(),
        });
        // If the run has been stopped, that is reported rather than the failed request, which may
        // merely be a consequence of it.
        failIfStopped(context);
        throw error;
      }
    }
    // Also reached after a cut answer, which costs its input but is counted with 0 output. The
    // whole history is sent each turn and so counted anew: turns of 1000 in / 100 out and 1200 in
    // / 50 out make a total of 2350.
    const inputTokens = estimateTokens(history.chars);
    const outputTokens = estimateTokens(answer?.length ?? 0);
    this.#inputTokens += inputTokens;
    this.#outputTokens += outputTokens;
    const measured = { durationMs: elapsed(), inputTokens, outputTokens };
    trace(context, 'model', `Model turn ${turn}`, 'ok', progress, measured);
    const total = this.#inputTokens + this.#outputTokens;
    logAgent(
      context,
      'model',
      `Turn ${turn} tokens: ~${inputTokens} in / ~${outputTokens} out (session total: ~${total})`,
    );
    return { answer, tokens: inputTokens + outputTokens };
  }

  /** Waits out rate limits: the providers will take the same question later. */
  async #askPatiently(turn: number): Promise<string> {
    const { context, gateway, history, progress, optionalActions } = this.setup;
    // Images go along with the first turn only. They are chosen outside the loop, so a repeated
    // attempt at that turn sends them again.
    const images = turn === 1 ? modelImages(context.bag.attachments) : [];
    for (;;) {
      try {
        return await gateway.chat(
          history.messages,
          images,
          createAgentStreamLogger(context, turn),
          true,
          agentActionJsonSchema([...progress.withheld, ...progress.withheldOnce], optionalActions),
        );
      } catch (error) {
        // Anything but a rate limit leaves at once and is not tried again here.
        if (!(error instanceof RateLimitError) || this.#rateLimitWaits >= MAX_RATE_LIMIT_WAITS) {
          throw error;
        }
        await this.#waitFor(error, turn);
      }
    }
  }

  async #waitFor({ message, retryAfterMs }: RateLimitError, turn: number): Promise<void> {
    const { context } = this.setup;
    this.#rateLimitWaits++;
    trace(context, 'retry', 'Provider rate-limit retry', 'info', {
      iteration: turn,
      waitMs: retryAfterMs,
      attempt: this.#rateLimitWaits,
    });
    const wait = formatWait(retryAfterMs);
    const place = `${turn}/${this.maxIterations}`;
    logAgent(context, 'warning', `${message} Resuming turn ${place} in ~${wait}.`);
    await cancellableSleep(retryAfterMs, context.signal);
    // Checked after the sleep, so that a run stopped during the wait doesn't send another request.
    failIfStopped(context);
  }

  logUsage(): void {
    const total = this.#inputTokens + this.#outputTokens;
    logAgent(
      this.setup.context,
      'model',
      `Session token usage: ~${this.#inputTokens} input / ~${this.#outputTokens} output / ~${total} total`,
    );
  }
}
