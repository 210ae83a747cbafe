import { z } from 'zod';

import { ALL_INVOKE_CHANNELS } from '#shared/all-channels';
import type { CommandChannel } from '#shared/channels';
import type { Answer, CheckedInput } from '#shared/commands/commands';
import type { CommandContract } from '#shared/commands/declare';
import { factsOf, slowWarningThresholdFor } from '#shared/commands/facts';
import type { CommandResult } from '#shared/commands/result';
import { writeSchemasWith } from '#shared/commands/schema-language';
import { messageOf } from '#shared/errors';
import { WORKER_CALL_CANCELLED } from '#shared/worker-protocol';

import { desktop, type CommandSender } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { assertAgentConfigured } from '../providers/agent-configured';
import { isTrustedIpcSender } from '../security/page-rules';
import { toFailure } from './failure';
import { faultInWords } from './input-faults';
import { IpcRateLimiter } from './rate-limiter';

writeSchemasWith(z);

const logger = createLogger('ipc');
const rateLimiter = new IpcRateLimiter();

/** The answer to a page that is not one of ours. */
const FORBIDDEN = refusal(
  'FORBIDDEN',
  'This request did not originate from the Orvane application.',
);

function refusal(code: string, message: string): CommandResult {
  return { ok: false, error: { code, message } };
}

type Handler<Input, Answer> = (input: Input, sender: CommandSender) => Answer | Promise<Answer>;

/** A handler for every command that has a contract. */
type Handlers<Contracts> = {
  readonly [Key in keyof Contracts]: Handler<CheckedInput<Contracts[Key]>, Answer<Contracts[Key]>>;
};

type AnyContract = CommandContract<z.ZodType | undefined, unknown>;

interface ChannelFile<Contracts> {
  readonly commands: Readonly<Record<string, { readonly channel: CommandChannel }>>;
  contracts(): Contracts;
}

/**
 * Makes the function that starts to answer the commands of a file of channels. Handlers may throw:
 * the window receives a failure that is fit for it.
 */
export function routesFor<Contracts>(
  file: ChannelFile<Contracts>,
  handlers: NoInfer<Handlers<Contracts>>,
): () => void;
export function routesFor(
  { commands, contracts }: ChannelFile<Readonly<Record<string, AnyContract>>>,
  handlers: Readonly<Record<string, Handler<unknown, unknown>>>,
): () => void {
  return () => {
    const declared = contracts();
    for (const [key, { channel }] of Object.entries(commands)) {
      const run = handlers[key];
      if (run) desktop().commands.handle(channel, guard(channel, declared[key]?.input, run));
    }
  };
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
  const { callsPerMinute, refundable, needs } = factsOf(channel);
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
      if (callsPerMinute) giveBack = rateLimiter.check(channel, callsPerMinute);
      if (needs) assertAgentConfigured();
      schema ??= makeSchema?.();
      const input = schema?.parse(payload ?? {}, { error: faultInWords });
      return { ok: true, data: await run(input, sender) };
    } catch (error) {
      if (refundable) giveBack?.();
      if (isGivenUp(sender, error)) return refusal('CANCELLED', 'This was cancelled.');
      return { ok: false, error: toFailure(channel, error) };
    } finally {
      logSlowIpc(channel, startedAt);
    }
  };
}

/** Whether the work ended because nobody waits for it. Whatever else went wrong belongs in the log. */
function isGivenUp({ signal }: CommandSender, error: unknown): boolean {
  return signal.aborted && (error === signal.reason || messageOf(error) === WORKER_CALL_CANCELLED);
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
