/*
 * Builds one message from the step's inputs and hands it to notificationService for the chosen
 * channels. Unknown channels and configuration issues end the step before dispatch, so it is not
 * left half delivered by a mistake that could be found beforehand. The message carries its texts
 * twice, once plain and once prepared for Slack.
 */
import { NonRetryableError } from '#shared/errors';
import { NOTIFICATION_CHANNELS } from '#shared/notification-channels';
import { inSlack, slackEscape } from '#shared/templates/value-places';

import { notificationService } from '../../notifications/notification-service';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';

/**
 * Widened to plain strings so that any written channel name can be looked up.
 */
const KNOWN_CHANNELS: ReadonlySet<string> = new Set(NOTIFICATION_CHANNELS);

export const handler: StepHandler = {
  type: 'NOTIFICATION',
  async execute(step, context) {
    const inputs = new StepInputs(step.inputs, context);
    const { name } = context.workflow;
    const chosen = inputs.writtenList('channels');
    // A step that names no channel shows a toast.
    const channels = chosen.length > 0 ? chosen : ['toast'];
    const targetIds = inputs.writtenList('targets');
    const level = inputs.choice('level', ['success', 'warning', 'error'], 'info');

    // All unknown names are gathered, so one error reports them together.
    const unknown = channels.filter((channel) => !KNOWN_CHANNELS.has(channel));
    if (unknown.length > 0) {
      throw new NonRetryableError(
        `There is no notification channel "${unknown.join('", "')}". Choose from ${NOTIFICATION_CHANNELS.join(', ')}.`,
      );
    }
    if (channels.some((channel) => channel === 'email' || channel === 'slack')) {
      // Found before anything is sent, so that a removed destination never looks like a success.
      const issues = notificationService.configurationIssues(channels, targetIds);
      if (issues.length > 0) throw new NonRetryableError(issues.join(' '));
    }

    const body = `Workflow "${name}" notification`;
    // In forSlack the values put into a template are escaped while the author's markup stays. The
    // fallbacks contain the workflow's name, which is no markup, so they are escaped whole.
    const message = {
      title: inputs.text('title') || name,
      body: inputs.text('message') || body,
      level,
      forSlack: {
        title: inputs.placed('title', inSlack) || slackEscape(name),
        body: inputs.placed('message', inSlack) || slackEscape(body),
      },
    };
    await notificationService.dispatch(channels, message, { targetIds, failOnError: true });
    // Named targets say more than their channels, so the log prefers them.
    const where = targetIds.length > 0 ? targetIds : channels;
    context.log.info(`Notification dispatched (${level}) to: ${where.join(', ')}`);
  },
  summary: (settings) => ({
    channels: settings.stored('channels', 'toast'),
    level: settings.filled('level', 'info'),
    title: settings.filled('title', settings.context.workflow.name),
    message: settings.shown('message'),
  }),
};
