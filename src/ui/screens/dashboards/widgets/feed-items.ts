/*
 * Turns records of unknown shape into items with the same parts, so that a list can show them all
 * alike. Each part is a role: `roleValue` finds its raw value, and `feedItem` formats the values
 * for display. The raw record stays with the item for actions that need all its fields, and the
 * time is also kept as a number to sort by.
 */
import type { DashboardWidget, WidgetDisplayOptions } from '#shared/dashboards/definition';
import { toDate } from '#shared/dashboards/date-value';
import { formatDateValue } from '#shared/dashboards/format-date-value';
import { formatValue } from '#shared/dashboards/format-value';
import {
  type DataRecord,
  isBlank,
  recordFieldValue,
  valueText,
} from '#shared/dashboards/record-value';
import { TIME_FIELDS } from '#shared/dashboards/timeline-sort';

import { type StatusTone, statusLabel, statusTone } from './status-colors';

/** The fields that records of most sources have for each part of an item. */
const LIST_FIELD_CANDIDATES = {
  title: ['title', 'name', 'message', 'summary', 'action', 'subject', 'label', 'id'],
  subtitle: [
    'description',
    'detail',
    'details',
    'service',
    'category',
    'owner',
    'assignee',
    'oldValue',
  ],
  time: TIME_FIELDS,
  status: ['status', 'state', 'level', 'severity', 'stage', 'priority'],
  value: [],
};

export interface FeedItem {
  /**
   * The record as it came, which the feed hands to an action when its item is used.
   */
  readonly record: DataRecord;
  readonly title: string;
  readonly subtitle: string;
  readonly value: string;
  readonly status: string;
  readonly tone: StatusTone;
  readonly time: string;
  readonly fullTime: string;
  /** In milliseconds; nothing without a date. */
  readonly at: number | undefined;
}

/**
 * A role doubles as a key of the widget's `fieldMap`, so a new role needs a matching key there.
 */
type Role = keyof typeof LIST_FIELD_CANDIDATES;

/** The field that the widget names for the role, or else the first that usually has it. */
function roleValue(record: DataRecord, name: Role, fieldMap: WidgetDisplayOptions['fieldMap']) {
  // A field named by the widget is final: when it is blank in a record, the usual fields aren't
  // tried.
  const mapped = fieldMap?.[name];
  if (mapped) return recordFieldValue(record, mapped);
  // The order of the candidates decides. A record with a blank `title` and the `name` "Backup"
  // gets "Backup". The role `value` has no candidates, so it stays empty unless the widget names a
  // field.
  return LIST_FIELD_CANDIDATES[name]
    .map((field) => recordFieldValue(record, field))
    .find((value) => !isBlank(value));
}

/** What people call a record; empty when it has no name. */
export const recordTitle = (record: DataRecord, widget: DashboardWidget | undefined): string =>
  valueText(roleValue(record, 'title', widget?.displayOptions.fieldMap));

export function feedItem(record: DataRecord, widget: DashboardWidget): FeedItem {
  const { displayOptions } = widget;
  const role = (name: Role) => roleValue(record, name, displayOptions.fieldMap);
  const value = role('value');
  const time = role('time');
  // Label and tone come from the same text, so they can't disagree.
  const status = valueText(role('status'));
  return {
    record,
    title: recordTitle(record, widget) || 'Untitled',
    subtitle: valueText(role('subtitle')),
    value: isBlank(value) ? '' : formatValue(value, displayOptions.valueFormatting),
    status: statusLabel(status),
    tone: statusTone(status),
    time: time ? formatDateValue(time, 'relative') : '',
    fullTime: time ? formatDateValue(time, 'full_datetime') : '',
    at: time ? toDate(time)?.getTime() : undefined,
  };
}
