/*
 * Turns a change of a widget's alert state into a notification: `alertChannels` decides where it
 * goes, and `alertMessage` what it says. Both read only the widget's display options and the
 * transition, and send nothing themselves.
 */
import type {
  DashboardDefinition,
  DashboardWidget,
  ThresholdRule,
} from '#shared/dashboards/definition';
import { formatValue } from '#shared/dashboards/format-value';
import { NOTIFICATION_CHANNELS, type NotificationMessage } from '#shared/notification-channels';

/** The value of a watched widget has become critical, or has recovered. */
export interface AlertTransition {
  readonly dashboard: DashboardDefinition;
  readonly widget: DashboardWidget;
  readonly state: 'critical' | 'normal';
  readonly value: unknown;
  /** What decided it. */
  readonly rule: ThresholdRule | undefined;
}

const USUAL_CHANNELS = ['desktop', 'toast'];

/**
 * The result follows the order of `NOTIFICATION_CHANNELS`, not that of the choice, and unknown
 * names drop out: `['sms', 'email']` gives `['email']`. The usual channels replace a missing or
 * empty choice, but not one that holds only unknown names.
 */
export function alertChannels({ displayOptions }: DashboardWidget): string[] {
  const chosen: unknown = displayOptions.alert?.channels;
  const wanted: readonly unknown[] =
    Array.isArray(chosen) && chosen.length > 0 ? chosen : USUAL_CHANNELS;
  return NOTIFICATION_CHANNELS.filter((channel) => wanted.includes(channel));
}

export function alertMessage({
  dashboard,
  widget: { title, displayOptions },
  state,
  value: raw,
  rule,
}: AlertTransition): NotificationMessage {
  const value = formatValue(raw, displayOptions.valueFormatting);
  const about = `${dashboard.name} · ${title}`;
  return state === 'critical'
    ? {
        title: `${title}: ${rule?.badgeLabel || 'critical'} — ${value}`,
        body: `${about} is ${value}, past its critical threshold.`,
        level: 'error',
      }
    : {
        title: `${title} is back to normal — ${value}`,
        body: `${about} recovered to ${value}.`,
        level: 'success',
      };
}
