import { IPC_EVENTS } from '#shared/channels';
import { NonRetryableError } from '#shared/errors';
import type { NotificationChannel, NotificationMessage } from '#shared/notification-channels';

import { desktopIfAny } from '../../desktop/desktop';
import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import type { Delivery } from './delivery';
import { sendEmails } from './email-notifications';
import { configurationIssues } from './notification-capabilities';
import { sendWebhooks } from './webhook-notifications';

export type { NotificationMessage };

interface DispatchOptions {
  /** The destinations for webhooks and e-mail; none means all that are switched on. */
  readonly targetIds?: readonly string[];
  /** Fails when a channel did, once all of them have been tried. */
  readonly failOnError?: boolean;
}

type Deliver = (
  message: NotificationMessage,
  targetIds: readonly string[],
) => Delivery | Promise<Delivery>;

let noticeIcon = '';

/** Puts the application's icon, a PNG image as data URL, on the notifications of the desktop. */
export function setNoticeIcon(dataUrl: string): void {
  noticeIcon = dataUrl;
}

const log = createLogger('notifications');

const CHANNELS: Readonly<Record<NotificationChannel, Deliver>> = {
  toast: sendToast,
  desktop: sendDesktop,
  slack: sendWebhooks,
  email: sendEmails,
};

/** What these deliver is out of the house: nobody should get it twice. */
const OUTSIDE: readonly string[] = ['slack', 'email'] satisfies NotificationChannel[];

/** Short messages for people: in the application, on the desktop, in chats. */
export const notificationService = {
  sendToast,

  configurationIssues,

  /** Delivers to every channel at once. A failed delivery is logged, and raised only on request. */
  async dispatch(
    channels: readonly string[],
    message: NotificationMessage,
    { targetIds = [], failOnError = false }: DispatchOptions = {},
  ): Promise<void> {
    const delivered = await Promise.all(
      channels.map(async (channel) => {
        try {
          return (await deliveryBy(channel)?.(message, targetIds)) ?? true;
        } catch (error) {
          log.error('A notification could not be delivered', { channel, error });
          return false;
        }
      }),
    );
    const failed = channels.filter((_, index) => delivered[index] !== true);
    if (!failOnError || failed.length === 0) return;
    const reason = `Notification delivery failed for: ${failed.join(', ')}. Check the destination and try again.`;
    const isOut = channels.some((channel, index) => delivered[index] && OUTSIDE.includes(channel));
    throw isOut ? new NonRetryableError(reason) : new Error(reason);
  },
};

function deliveryBy(channel: string): Deliver | undefined {
  return Object.entries(CHANNELS).find(([name]) => name === channel)?.[1];
}

/** All windows of the application show it. */
function sendToast({ title, body, level, link }: NotificationMessage): boolean {
  eventBus.publish(IPC_EVENTS.notification, { title, body, level, ...(link && { link }) });
  log.info('In-app toast sent');
  return true;
}

async function sendDesktop({ title, body }: NotificationMessage): Promise<boolean> {
  const system = desktopIfAny()?.system;
  if (!system) {
    log.warn(
      'Native desktop notifications are not supported; use the Toast channel for in-app notifications.',
    );
    return false;
  }
  try {
    await system.notify({ title, body, ...(noticeIcon && { icon: noticeIcon }) });
    log.info('Desktop notification shown');
    return true;
  } catch (error) {
    log.warn('Failed to show native desktop notification', { error });
    return false;
  }
}
