/*
 * Turns a raw value and the definition of its column into what a table cell shows: text, a badge,
 * an avatar or a width. The functions keep no state and depend on their arguments alone, so a
 * template can call them again for each cell.
 */
import type { TableColumn } from '#shared/dashboards/definition';
import { formatDateValue } from '#shared/dashboards/format-date-value';
import { NOTHING, formatValue } from '#shared/dashboards/format-value';
import { valueText } from '#shared/dashboards/record-value';

import { type StatusTone, statusLabel, statusTone } from '../status-colors';

/** What a cell without a look of its own says. */
export function cellText({ type, formatting }: TableColumn, value: unknown): string {
  switch (type) {
    case 'date_time':
      return formatDateValue(value, formatting?.type ?? 'short_datetime');
    case 'number':
      return formatValue(value, formatting);
    case 'currency':
      // The column's formatting is spread last, so its currency code replaces the dollar.
      return formatValue(value, { type: 'currency', currencyCode: 'USD', ...formatting });
    case 'percent':
      return formatValue(value, { type: 'percent', ...formatting });
    default:
      return valueText(value);
  }
}

export interface Badge {
  readonly label: string;
  readonly tone: StatusTone;
}

/** A status as the column wants it, or else by its words. */
export function cellBadge({ badgeMap }: TableColumn, value: unknown): Badge {
  const text = valueText(value);
  const entries = new Map(Object.entries(badgeMap ?? {}));
  // The exact text goes first, then its lower case: "DONE" finds a key "done", but "done" does not
  // find a key "Done". An entry without a variant is neutral, whatever its words say.
  const entry = entries.get(text) ?? entries.get(text.toLowerCase());
  return {
    label: entry?.label || statusLabel(text) || NOTHING,
    tone: entry ? (entry.variant ?? 'neutral') : (httpTone(text) ?? statusTone(text)),
  };
}

/**
 * Three digits are read as an HTTP status: 204 is a success, 404 a warning, 503 a danger. Other
 * text goes on to the words.
 */
function httpTone(text: string): StatusTone | undefined {
  if (!/^\d{3}$/.test(text)) return undefined;
  const status = Number(text);
  if (status < 300) return 'success';
  if (status < 400) return 'info';
  return status < 500 ? 'warning' : 'danger';
}

/**
 * The index is the hash modulo the length, so adding or moving a colour changes those of people.
 */
const AVATAR_COLORS = [
  '#3b82f6',
  '#8b5cf6',
  '#10b981',
  '#f59e0b',
  '#ec4899',
  '#06b6d4',
  '#f97316',
  '#6366f1',
];

/** The letters of a person, and a colour that stays the same wherever the person shows. */
export function cellAvatar(value: unknown): { letters: string; color: string } {
  const text = valueText(value);
  const parts = text.split(/[\s._@-]+/).filter(Boolean);
  const letters = parts
    .slice(0, 2)
    .map((part) => [...part][0]?.toUpperCase())
    .join('');
  // The shift keeps the sum an unsigned 32-bit number, so the index cannot be negative. "Al" gives
  // 65 * 31 + 108 = 2123, and 2123 % 8 picks index 3.
  const hash = [...text].reduce((sum, char) => (sum * 31 + char.charCodeAt(0)) >>> 0, 0);
  return { letters: letters || '?', color: AVATAR_COLORS[hash % AVATAR_COLORS.length] ?? '' };
}

/**
 * A bare number means pixels: "120" becomes "120px", while "20%" stays as it is.
 */
export function columnWidth({ width }: TableColumn): string {
  const text = valueText(width).trim();
  return /^\d+(?:\.\d+)?$/.test(text) ? `${text}px` : text || 'auto';
}
