export const NOTIFICATION_CHANNELS = ['toast', 'desktop', 'slack', 'email'] as const;
export type NotificationChannel = (typeof NOTIFICATION_CHANNELS)[number];

/** A short message for people, on whatever channels. */
export interface NotificationMessage {
  readonly title: string;
  readonly body: string;
  readonly level: 'info' | 'success' | 'warning' | 'error';
  /** Where the user can do something about it. Only notices in a window have room for it. */
  readonly link?: PageLink;
}

export interface PageLink {
  readonly label: string;
  /** A route. */
  readonly path: string;
}
