/*
 * Rewrites the text values of a widget's filters into the spelling that the widget's own SQL query
 * returns. For a filter on text or a list, the distinct values of its column are read from the
 * database, and what matches once case and punctuation are gone is swapped for the stored form.
 * The widget passed in is not changed.
 */
import type { DashboardWidget, WidgetFilter } from '#shared/dashboards/definition';
import { valueText } from '#shared/dashboards/record-value';

import { withoutEnd } from '../../data-sources/sql/lexer';
import type { PreparedData } from './prepared-data';
import { quoted, readValues } from './sql-source';

const MOST_VALUES = 100;

/** Writes the values of a widget's filters as the database has them: "In Progress" as "in_progress". */
export async function alignFilterValues(
  widget: DashboardWidget,
  prepared: PreparedData,
  signal?: AbortSignal,
): Promise<DashboardWidget> {
  const { sqlQuery } = widget.dataSource;
  if (!sqlQuery) return widget;
  const filters: WidgetFilter[] = [];
  for (const filter of widget.query.filters) {
    const { field, value } = filter;
    // Numbers, booleans and filters without a field cost no query, and with nothing stored to
    // compare they keep their value.
    const isAligned = field && (typeof value === 'string' || Array.isArray(value));
    const stored = isAligned ? await storedValues(sqlQuery, field, prepared, signal) : [];
    const align = (one: unknown) => storedForm(one, stored);
    filters.push({ ...filter, value: Array.isArray(value) ? value.map(align) : align(value) });
  }
  return { ...widget, query: { ...widget.query, filters } };
}

async function storedValues(
  sql: string,
  field: string,
  prepared: PreparedData,
  signal: AbortSignal | undefined,
): Promise<readonly unknown[]> {
  const name = quoted(prepared, field);
  if (!name) return [];
  // A comment may end the statement.
  const distinct = `SELECT DISTINCT q.${name} AS v FROM (${withoutEnd(sql)}\n) q`;
  return readValues(prepared, distinct, MOST_VALUES, signal);
}

function storedForm(value: unknown, stored: readonly unknown[]): unknown {
  const key = comparable(value);
  // A value made of punctuation alone has an empty key and would match any other such value, so it
  // stays as written. An exact match also stays, even if an earlier stored value has the same key.
  if (!key || stored.includes(value)) return value;
  return stored.find((one) => comparable(one) === key) ?? value;
}

/**
 * "In Progress" and "in_progress" both become "inprogress". Letters and digits of any script
 * survive, so words in other alphabets keep a key.
 */
const comparable = (value: unknown): string =>
  valueText(value)
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');
