export const NOTIFICATION_CHANNELS = ['toast', 'desktop', 'slack', 'email'] as const;
export type NotificationChannel = (typeof NOTIFICATION_CHANNELS)[number];

/** A short message for people, on whatever channels. */
export interface NotificationMessage {
  readonly title: string;
  readonly body: string;
  readonly level: 'info' | 'success' | 'warning' | 'error';
  /** Where the user can do something about it. Only notices in a window have room for it. */
  readonly link?: PageLink;
  /** Title and body where their author may have written marks of Slack, such as a call to a channel. */
  readonly forSlack?: { readonly title: string; readonly body: string };
}

export interface PageLink {
  readonly label: string;
  /** A route. */
  readonly path: string;
}
