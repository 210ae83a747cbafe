import type { WidgetQuery } from '#shared/dashboards/definition';
import { resolveRecordFieldKey } from '#shared/dashboards/record-value';

/** The fields in which records of most sources say when something happened. */
export const TIME_FIELDS = [
  'timestamp',
  'createdAt',
  'created_at',
  'time',
  'date',
  'updatedAt',
  'updated_at',
  'occurredAt',
];

/** A timeline begins with the latest, also where its limit leaves most records out. */
export function withTimelineSort<Query extends Pick<WidgetQuery, 'sort'>>(
  query: Query,
  widgetType: string,
  record: object | undefined,
): Query {
  if (widgetType !== 'timeline' || query.sort[0]) return query;
  const field = TIME_FIELDS.find((name) => resolveRecordFieldKey(record, name));
  return field ? { ...query, sort: [{ field, direction: 'desc' }] } : query;
}
