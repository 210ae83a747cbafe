import type { NotificationChannel } from '#shared/notification-channels';

import { standIn } from '../standin';

export interface NotificationMessage {
  readonly title: string;
  readonly body: string;
  readonly level: 'info' | 'success' | 'warning' | 'error';
}

export const notificationService = standIn('Sending notifications', () => ({
  /** Delivers to every channel at once. A failed delivery is logged, never raised. */
  async dispatch(
    _channels: readonly NotificationChannel[],
    _message: NotificationMessage,
  ): Promise<void> {},
}));
