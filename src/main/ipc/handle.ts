import type { z } from 'zod';

import { ALL_INVOKE_CHANNELS, type CommandChannel } from '#shared/channels';
import { AI_REQUIRED_CHANNELS } from '#shared/commands/ai-commands';
import {
  commands,
  type AnswerOf,
  type CheckedInputOf,
  type DeclaredCommand,
} from '#shared/commands/commands';
import { RATE_LIMITS, REFUNDABLE_RATE_LIMITS } from '#shared/commands/rate-limits';
import type { CommandResult } from '#shared/commands/result';
import { slowWarningThresholdFor } from '#shared/commands/time-limits';

import { desktop, type CommandSender } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { assertAgentConfigured } from '../providers/agent-configured';
import { isTrustedIpcSender } from '../security/page-rules';
import { toFailure } from './failure';
import { IpcRateLimiter } from './rate-limiter';

const logger = createLogger('ipc');
const rateLimiter = new IpcRateLimiter();

/** The answer to a page that is not one of ours. */
const FORBIDDEN: CommandResult = {
  ok: false,
  error: {
    code: 'FORBIDDEN',
    message: 'This request did not originate from the Orvane application.',
  },
};

/** Answers a declared command. `run` may throw: the window receives a failure that is fit for it. */
export function handle<Channel extends DeclaredCommand>(
  channel: Channel,
  run: (
    input: CheckedInputOf<Channel>,
    sender: CommandSender,
  ) => AnswerOf<Channel> | Promise<AnswerOf<Channel>>,
): void;
export function handle(
  channel: DeclaredCommand,
  run: (input: unknown, sender: CommandSender) => unknown,
): void {
  desktop().commands.handle(channel, guard(channel, commands[channel].input, run));
}

/**
 * Lets a call through to `run` when it comes from a page of ours, within the command's limit, with
 * an AI agent there if it needs one, and with input that fits.
 */
export function guard(
  channel: CommandChannel,
  makeSchema: (() => z.ZodType | undefined) | undefined,
  run: (input: unknown, sender: CommandSender) => unknown,
): (payload: unknown, sender: CommandSender) => Promise<CommandResult> {
  let schema: z.ZodType | undefined;
  return async (payload, sender) => {
    if (!isTrustedIpcSender(sender)) {
      const url = sender.url ?? 'detached';
      logger.warn('Rejected IPC invocation from an untrusted frame', { channel, url });
      return FORBIDDEN;
    }
    const startedAt = performance.now();
    let giveBack: (() => void) | undefined;
    try {
      giveBack = takeTurn(channel);
      if (AI_REQUIRED_CHANNELS.has(channel)) assertAgentConfigured();
      schema ??= makeSchema?.();
      return { ok: true, data: await run(schema?.parse(payload ?? {}), sender) };
    } catch (error) {
      if (REFUNDABLE_RATE_LIMITS.has(channel)) giveBack?.();
      return { ok: false, error: toFailure(channel, error) };
    } finally {
      logSlowIpc(channel, startedAt);
    }
  };
}

function takeTurn(channel: CommandChannel): (() => void) | undefined {
  const limit = RATE_LIMITS[channel];
  return limit === undefined ? undefined : rateLimiter.check(channel, limit);
}

function logSlowIpc(channel: CommandChannel, startedAt: number): void {
  const durationMs = Math.round(performance.now() - startedAt);
  if (durationMs >= slowWarningThresholdFor(channel)) {
    logger.warn('Slow IPC handler', { channel, durationMs });
  }
}

/** Removes the handler of every command, of those registered elsewhere too. */
export function disposeIpcHandlers(): void {
  for (const channel of ALL_INVOKE_CHANNELS) desktop().commands.remove(channel);
  rateLimiter.clear();
}
