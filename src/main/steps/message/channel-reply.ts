/*
 * Sends a text, with attachments if there are any, to a chat and records whether that worked.
 * Where to send it comes from the inputs of the step, with the `channel` parameter of the run
 * behind them, so a step in a chat run can leave them empty. The text likewise falls back to the
 * `replyBody` result.
 */
import { NonRetryableError } from '#shared/errors';
import { plainText, recordOf } from '#shared/workflow/json-value';

import { stepResultKey } from '../../step-kit/result-keys';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { replyToChannel } from '../../webhook/reply-to-channel';
import { attachmentsOf } from '../support/attachments';

/** Answers in the chat whose message started the run. */
export const handler: StepHandler = {
  type: 'CHANNEL_REPLY',
  async execute(step, context) {
    const { bag, log, signal } = context;
    const inputs = new StepInputs(step.inputs, context);
    const channel = recordOf(bag.input.params['channel']);
    const chosen = (name: string, label: string) =>
      inputs.textOr(name, label, plainText(channel[name]));

    const provider = chosen('provider', 'Chat service');
    if (!provider) {
      throw new NonRetryableError(
        'Channel Reply requires a channel provider. Run it from a chat trigger or configure a provider explicitly.',
      );
    }
    // Gathered before anything is sent, so a failure over an attachment leaves no reply without it
    // in the chat.
    const attachments = attachmentsOf(inputs, context);
    const files = attachments.length > 0 ? ` with ${attachments.length} attachment(s)` : '';
    // What was on its way when the time ran out may have arrived.
    if (!step.retryCount) context.neverRepeat?.();
    log.info(`Replying on ${provider}${files}...`);
    const { ok, message, maybeSent } = await replyToChannel({
      provider,
      triggerId: chosen('triggerId', 'Id of the chat trigger'),
      chatId: chosen('chatId', 'Another chat'),
      text: inputs.textOr('message', 'Answer', plainText(bag.results['replyBody'])),
      attachments,
      signal,
    });
    // Stored before the throw, so a failed reply leaves `false` in the bag.
    bag.results[stepResultKey(step, 'replied')] = ok;
    // If the message may have arrived after all, a retry could post it twice, so that failure is
    // made final. Other failures stay plain errors.
    if (!ok) throw maybeSent ? new NonRetryableError(message) : new Error(message);
    log.info(message);
  },
  summary: (settings) => ({
    provider: settings.shown('provider', 'trigger channel'),
    chatId: settings.shown('chatId', 'trigger chat'),
    attachments: settings.shown('attachments', 'none'),
  }),
};
