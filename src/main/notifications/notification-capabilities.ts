/*
 * Explains in sentences for the user why a message would not reach its destinations. Each channel
 * in the table brings its own lookup and its texts, and the check compares the ids found there
 * with the selected ones. Channels that are not in the table, such as `toast`, raise no issue.
 */
import {
  getNotificationEmailProvidersForSending,
  getNotificationWebhookProvidersForSending,
} from '../settings/notification-providers';

/** The channels that need destinations, and what they are called. */
const CHANNELS = [
  {
    channel: 'email',
    destinations: getNotificationEmailProvidersForSending,
    missing:
      'Email is not configured. Open Workflows → Notification Channels and add an active SMTP destination.',
    unselected:
      'Select at least one active email destination, or clear destination selection to use all active email destinations.',
  },
  {
    channel: 'slack',
    destinations: getNotificationWebhookProvidersForSending,
    missing:
      'Webhook is not configured. Open Workflows → Notification Channels and add an active Slack, Teams, or generic webhook destination.',
    unselected:
      'Select at least one active webhook destination, or clear destination selection to use all active webhook destinations.',
  },
] as const;

/** Why a message could not be delivered on the given channels. Nothing is sent to find out. */
export function configurationIssues(
  channels: readonly string[],
  targetIds: readonly string[] = [],
): string[] {
  const used = CHANNELS.filter(({ channel }) => channels.includes(channel)).map((channel) => ({
    ...channel,
    ids: channel.destinations().map(({ id }) => id),
  }));
  // This holds with or without a selection: a channel without destinations can deliver nothing.
  const issues = used.filter(({ ids }) => ids.length === 0).map(({ missing }) => missing as string);
  if (targetIds.length === 0) return issues;

  // A target is looked for only in the channels in use, so the id of an email destination counts
  // as gone when only `slack` is asked for.
  const gone = targetIds.filter((target) => !used.some(({ ids }) => ids.includes(target)));
  if (gone.length > 0) {
    const noun = gone.length > 1 ? 'destinations' : 'destination';
    issues.push(`Selected notification ${noun} no longer available: ${gone.join(', ')}.`);
  }
  // One selected destination per channel is enough. If `slack` has only W1 and the selection is W2
  // and W3, both are reported as gone, and `slack` is also reported as having none selected.
  const unselected = used.filter(({ ids }) => !targetIds.some((target) => ids.includes(target)));
  return [...issues, ...unselected.map((channel) => channel.unselected)];
}
