export const NOTIFICATION_CHANNELS = ['toast', 'desktop', 'slack', 'email'] as const;
export type NotificationChannel = (typeof NOTIFICATION_CHANNELS)[number];

/** A short message for people, on whatever channels. */
export interface NotificationMessage {
  readonly title: string;
  readonly body: string;
  readonly level: 'info' | 'success' | 'warning' | 'error';
}
