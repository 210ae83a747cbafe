import type { CommandChannel } from '#shared/channels';
import type { CommandResult } from '#shared/commands/result';
import { messageOf } from '#shared/errors';

import { desktop, type CommandSender } from '../../desktop/desktop';
import { isTrustedIpcSender } from '../security/page-rules';

interface DirectCommand {
  /** Without it, every page of the application may send the command. */
  readonly accepts?: (sender: CommandSender) => boolean;
  /** What everybody else hears. */
  readonly refusal?: string;
  /** The code under which the window hears of a failure. */
  readonly failureCode: string;
  readonly run: (payload: unknown, sender: CommandSender) => unknown;
}

/**
 * Answers a command outside the command frame, without a rate limit or a declared input: for what a
 * window needs of itself at any time.
 */
export function answerDirectly(
  channel: CommandChannel,
  {
    accepts = isTrustedIpcSender,
    refusal = 'This request did not originate from the Orvane application.',
    failureCode,
    run,
  }: DirectCommand,
): void {
  desktop().commands.handle(channel, async (payload, sender): Promise<CommandResult> => {
    if (!accepts(sender)) {
      return { ok: false, error: { code: 'FORBIDDEN', message: refusal } };
    }
    try {
      return { ok: true, data: await run(payload, sender) };
    } catch (error) {
      const message = messageOf(error);
      return { ok: false, error: { code: failureCode, message } };
    }
  });
}

/** The fields of a payload that nobody has checked. */
export function fieldsOf(payload: unknown): Readonly<Record<string, unknown>> {
  return Object(payload);
}
