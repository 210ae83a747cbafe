/*
 * Connects the notification accounts in the settings with the choices stored in a step. Usable
 * e-mail and webhook providers become targets of one common shape, and the other functions reason
 * about these and not about the providers. Readiness looks at a channel as a whole, while the
 * issues also cover single destinations that were chosen earlier and can no longer be used.
 * toggleChannel edits the step it is given in place, so it belongs inside a change to a draft.
 */
import type { NotificationChannel } from '#shared/notification-channels';
import type { NotificationSettings } from '#shared/settings/notification-accounts';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';
import type { StepInputIssue } from '#shared/workflow/step-inputs';

import { toggled } from '../step-edits';

/** Where a notification step sends its message: channels, and the destinations that they have. */

export interface NotificationTarget {
  readonly id: string;
  readonly label: string;
  /**
   * The channel that delivers the message, not the provider's own type: all webhook providers have
   * 'slack' here.
   */
  readonly type: NotificationChannel;
  /**
   * Tells destinations with similar names apart: the recipient for e-mail, the default channel or
   * else the provider type for a webhook.
   */
  readonly detail: string;
}

export const CHANNELS: readonly {
  readonly id: NotificationChannel;
  readonly label: string;
  readonly hint: string;
  /** What to do before the channel can be chosen. */
  readonly missing?: string;
}[] = [
  { id: 'toast', label: 'Toast (in-app)', hint: 'A short message inside Orvane' },
  { id: 'desktop', label: 'Desktop (OS popup)', hint: 'A notification of your computer' },
  {
    id: 'slack',
    label: 'Slack / Webhook',
    hint: 'A message to Slack, Teams or any other webhook',
    missing: 'Add an active Slack, Teams or webhook destination first',
  },
  {
    id: 'email',
    label: 'Email',
    hint: 'An e-mail to the recipient of a destination',
    missing: 'Add an active e-mail destination first',
  },
];

/**
 * Being in this list means being usable. An e-mail provider needs to be enabled and have a
 * password, host and recipient; a webhook provider needs to be enabled and have a URL. Without a
 * host, for instance, a provider yields no target, and steps that refer to it get an issue.
 */
export function notificationTargets(settings: NotificationSettings): NotificationTarget[] {
  return [
    ...settings.emailProviders
      .filter(({ enabled, hasPassword, host, to }) => enabled && hasPassword && host && to)
      .map(({ id, name, to }) => ({ id, label: name, type: 'email' as const, detail: to })),
    ...settings.webhookProviders
      .filter(({ enabled, hasUrl }) => enabled && hasUrl)
      .map(({ id, name, type, defaultChannel }) => ({
        id,
        label: name,
        type: 'slack' as const,
        detail: defaultChannel || type,
      })),
  ];
}

/** Whether messages can go out there. The single accounts of older settings count too. */
export function isChannelReady(channel: NotificationChannel, settings: NotificationSettings) {
  const { email, slack } = settings;
  const hasTarget = notificationTargets(settings).some(({ type }) => type === channel);
  // The single account makes the channel ready without adding a target, so e-mail can be ready
  // while there is no destination to pick.
  if (channel === 'email') return hasTarget || Boolean(email?.hasPassword && email.host);
  if (channel === 'slack') return hasTarget || Boolean(slack?.enabled && slack.hasWebhookUrl);
  // Toast and desktop depend on no account.
  return true;
}

/**
 * Returns a new array of texts, so callers can filter it without changing the step. Anything but
 * an array gives an empty list.
 */
export const listOf = ({ inputs }: WorkflowStep, key: 'channels' | 'targets'): string[] => {
  const value = inputs[key];
  return Array.isArray(value) ? value.map(plainText) : [];
};

/** Destinations of a channel that is no longer used go with it. */
export function toggleChannel(
  step: WorkflowStep,
  channel: NotificationChannel,
  targets: readonly NotificationTarget[],
): void {
  const channels = toggled(listOf(step, 'channels'), channel);
  // Filters by the new channels, so this has to follow the toggle. Ids missing from the given
  // targets are not usable either, which means that any toggle also clears out lost destinations.
  const usable = targets.filter(({ type }) => channels.includes(type)).map(({ id }) => id);
  step.inputs['channels'] = channels;
  step.inputs['targets'] = listOf(step, 'targets').filter((id) => usable.includes(id));
}

/** What is said of a chosen channel that leads nowhere. */
const DEAD_CHANNELS = [
  ['email', 'Email needs an active SMTP destination in Workflow Notification Channels.'],
  [
    'slack',
    'Webhook needs an active Slack, Teams, or generic destination in Workflow Notification Channels.',
  ],
] as const;

export function notificationIssues(
  step: WorkflowStep,
  settings: NotificationSettings,
): StepInputIssue[] {
  const channels = listOf(step, 'channels');
  const known = notificationTargets(settings).map(({ id }) => id);
  // With channels ['email'], targets ['x'] and no accounts at all, this holds 'x', and the result
  // has two issues: one under channels for e-mail, then one under targets for 'x'.
  const lost = listOf(step, 'targets').filter((id) => !known.includes(id));
  return [
    ...DEAD_CHANNELS.filter(
      ([channel]) => channels.includes(channel) && !isChannelReady(channel, settings),
    ).map(([, message]) => ({ key: 'channels', message })),
    ...lost.map((id) => ({
      key: 'targets',
      message: `Selected notification destination "${id}" is disabled, incomplete, or no longer exists.`,
    })),
  ];
}
