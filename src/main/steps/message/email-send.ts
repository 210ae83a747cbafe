/*
 * Sends one mail built from the step's inputs, filling the gaps from the mail in bag.input that
 * started the run. The recipient is settled and checked first and the attachments are looked up
 * next, so a failure in either leaves nothing sent. The result is stored in bag.results before a
 * failed send throws, and the kind of error thrown decides whether the step may be tried again.
 */
import { NonRetryableError } from '#shared/errors';
import { plainText, recordOf } from '#shared/workflow/json-value';

import { buildEmailContent } from '../../documents/email-content';
import { sendEmail } from '../../notifications/send-email';
import { stepResultKey } from '../../step-kit/result-keys';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { attachmentsOf } from '../support/attachments';

/**
 * Asks for one @, no white space, and a dot inside the part after the @. A display name followed
 * by an address in angle brackets fails because of its space.
 */
const ADDRESS = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

/** Sends an e-mail. In a run that one started, it answers the sender unless it is told otherwise. */
export const handler: StepHandler = {
  type: 'EMAIL_SEND',
  async execute(step, context) {
    const { bag, log, task, workflow } = context;
    const inputs = new StepInputs(step.inputs, context);
    const received = recordOf(bag.input.params['email']);

    const [sender, replyTo, messageId] = ['from', 'replyTo', 'messageId'].map((name) =>
      plainText(received[name]),
    );
    // Without an own recipient the reply address wins over the sender, as it does in mail
    // programs.
    const to = inputs.textOr('to', 'To', replyTo || sender);
    const written = inputs.written('to');
    // Catches a recipient that was written but came out empty, and names what was written. One
    // that was never set gets the more general message of assertAddresses.
    if (!to && written) throw new NonRetryableError(`To is empty: ${written} has no value.`);
    assertAddresses(to);
    const subject = plainText(received['subject']);
    // Empty addresses are skipped first, because every string includes the empty string and any
    // mail would then count as an answer. Only an answer carries the message id and references
    // that keep it in its thread.
    const isAnswer = [sender, replyTo].some((address) => address && to.includes(address));
    const format = inputs.choice('bodyFormat', ['html', 'markdown'], 'text');
    const body = inputs.textOr('body', 'Text', plainText(bag.results['replyBody']));
    const attachments = attachmentsOf(inputs, context);

    const kind = format === 'text' ? 'plain-text' : `${format} (HTML)`;
    const files = attachments.length > 0 ? ` with ${attachments.length} attachment(s)` : '';
    log.info(`Sending ${kind} email to ${to}${files}…`);
    // What was on its way when the time ran out may have arrived.
    if (!step.retryCount) context.neverRepeat?.();
    // A received subject loses its leading marks and gets exactly one: "RE: re: Invoice" and
    // "Invoice" both become "Re: Invoice".
    const { ok, message, maybeSent } = await sendEmail({
      to,
      subject:
        inputs.text('subject') ||
        (subject ? subject.replace(/^(re:\s*)*/i, 'Re: ') : `Message from ${workflow.name}`),
      ...buildEmailContent(body, format),
      cc: inputs.text('cc'),
      bcc: inputs.text('bcc'),
      providerId: inputs.text('providerId'),
      attachments,
      ...(isAnswer &&
        messageId && {
          answerTo: { messageId, references: plainText(received['references']) },
        }),
      // A workflow that this one calls has other parameters, and belongs to the same run.
      isAutoReply: plainText(recordOf(recordOf(task.input)['email'])['from']) !== '',
    });
    // Holds the recipients after a success and false after a failure.
    bag.results[stepResultKey(step, 'emailSent')] = ok && to;
    // A mail that may have gone out must not be sent twice, so that case rules out a retry; a
    // plain Error leaves it open.
    if (!ok) throw maybeSent ? new NonRetryableError(message) : new Error(message);
    log.info(`✔ ${message}`);
  },
  summary: (settings) => ({
    to: settings.shown('to', '{{ input.params.email.from }}'),
    subject: settings.shown('subject', 'auto'),
    attachments: settings.shown('attachments', 'none'),
  }),
};

/**
 * Blank entries between commas are dropped, so ", ," counts as no recipient at all. One invalid
 * address refuses the whole list.
 */
function assertAddresses(list: string): void {
  const addresses = list
    .split(',')
    .map((address) => address.trim())
    .filter(Boolean);
  if (addresses.length === 0) {
    throw new NonRetryableError(
      'Email Send requires a recipient. Set "to" or run it from an email trigger with a sender address.',
    );
  }
  const invalid = addresses.filter((address) => !ADDRESS.test(address));
  if (invalid.length > 0) {
    throw new NonRetryableError(`EMAIL_SEND: invalid recipient address(es): ${invalid.join(', ')}`);
  }
}
