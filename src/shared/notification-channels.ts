export const NOTIFICATION_CHANNELS = ['toast', 'desktop', 'slack', 'email'] as const;
export type NotificationChannel = (typeof NOTIFICATION_CHANNELS)[number];
