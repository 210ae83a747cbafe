/*
 * Posts one notification as JSON to the chosen webhook destinations, all in parallel. sendWebhooks
 * looks the destinations up and hands each to postWebhook, which takes the body from
 * webhookPayload and answers whether the post was accepted. Those answers are then folded into one
 * Delivery. A destination that fails is logged and counts as false, so it does not keep the others
 * from being tried.
 */
import type { NotificationMessage } from '#shared/notification-channels';
import type { WebhookProvider } from '#shared/settings/notification-accounts';
import { slackEscape } from '#shared/templates/value-places';

import { safeOutboundFetch } from '#node/network/safe-outbound-fetch';
import { withinTime } from '#node/within-time';

import { decryptSecret } from '../core/crypto';
import { createLogger } from '../core/logger';
import { getNotificationWebhookProvidersForSending } from '../settings/notification-providers';
import { type Delivery, togetherDelivered } from './delivery';

const TIMEOUT_MS = 10_000;

/** How a level looks: its word in texts, its colour on cards. */
const LEVELS = {
  info: { marker: 'INFO', color: '2563EB' },
  success: { marker: 'OK', color: '16A34A' },
  warning: { marker: 'WARN', color: 'D97706' },
  error: { marker: 'ERROR', color: 'DC2626' },
} as const satisfies Record<NotificationMessage['level'], object>;

const log = createLogger('notifications');

/** Posts to all chosen destinations at once. */
export async function sendWebhooks(
  message: NotificationMessage,
  targetIds: readonly string[],
): Promise<Delivery> {
  const destinations = getNotificationWebhookProvidersForSending(targetIds);
  if (destinations.length === 0) {
    log.warn('Webhook notification skipped: no webhook configured');
    return false;
  }
  // Promise.all does not cut the others short here, because postWebhook turns a failed request
  // into false instead of throwing.
  return togetherDelivered(
    await Promise.all(destinations.map((destination) => postWebhook(destination, message))),
  );
}

async function postWebhook(
  { name, type, url }: WebhookProvider & { url: string },
  message: NotificationMessage,
): Promise<boolean> {
  const label = `Webhook "${name}"`;
  const timeoutMessage = `${label} timed out after ${TIMEOUT_MS / 1000}s`;
  try {
    // The address is decrypted inside the try, so one that cannot be decrypted is logged under its
    // name like any failed post. The signal goes to the request so that it can be aborted when the
    // time is up.
    const response = await withinTime({ ms: TIMEOUT_MS, timeoutMessage }, (signal) =>
      safeOutboundFetch(
        decryptSecret(url),
        {
          method: 'POST',
          headers: { 'Content-Type': 'application/json' },
          body: JSON.stringify(webhookPayload(type, message)),
          signal,
        },
        { label },
      ),
    );
    // Only the status matters. Cancelling the unread body releases the connection.
    await response.body?.cancel();
    if (!response.ok) log.warn('Webhook returned non-OK', { name, status: response.status });
    return response.ok;
  } catch (error) {
    log.error('Webhook notification failed', { name, error });
    return false;
  }
}

export function webhookPayload(
  type: WebhookProvider['type'],
  { title, body, level, forSlack }: NotificationMessage,
): object {
  const { marker, color } = LEVELS[level];
  if (type === 'slack') {
    // A forSlack text goes out as it is, so it must be escaped already. Plain text is escaped
    // here, as Slack reads characters such as < and & as markup.
    const marked = forSlack ?? { title: slackEscape(title), body: slackEscape(body) };
    return { text: `[${marker}] *${marked.title}*\n${marked.body}` };
  }
  // Types other than slack and teams get the same layout unescaped: a warning titled "Disk" with
  // the body "full" becomes "[WARN] *Disk*", a line break and "full".
  if (type !== 'teams') return { text: `[${marker}] *${title}*\n${body}` };
  return {
    '@type': 'MessageCard',
    '@context': 'https://schema.org/extensions',
    summary: title,
    themeColor: color,
    title,
    text: body,
  };
}
