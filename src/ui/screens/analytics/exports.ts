/*
 * Turns one period with its figures and tasks into text: JSON, CSV or an HTML page for printing.
 * The functions only build strings; saving and printing are up to the caller. JSON and CSV share
 * the list of columns and keep raw values, while the report shows fewer columns in readable form
 * and escapes the texts of its table.
 */
import { formatDate } from '@angular/common';

import type { TaskOutcome } from '#shared/records/task';
import { csvOf } from '#shared/text/csv';

import { statusText } from '../../kit/badge/status-text';
import { localIsoDate } from '../../kit/date/calendar';
import { type TaskStats, duration } from './figures';
import type { Period } from './period';

/** What is exported: a period, its figures, and all of its tasks. */
export interface AnalyticsExport {
  readonly period: Period;
  readonly stats: TaskStats;
  readonly tasks: readonly TaskOutcome[];
}

/**
 * The order is that of the CSV columns and the JSON keys. A field added here appears in both, with
 * `duration` still last.
 */
const COLUMNS = ['id', 'name', 'status', 'createdAt', 'startedAt', 'completedAt'] as const;

export function toJson({ period, stats, tasks }: AnalyticsExport, now: Date): string {
  // Times are in UTC, so a period that begins at local midnight can show the day before: east of
  // Greenwich, March 10 begins on March 9. Missing values become null, because `JSON.stringify`
  // would leave out undefined ones together with their keys.
  const document = {
    exportedAt: now.toISOString(),
    range: { from: period.from.toISOString(), to: period.to.toISOString() },
    stats,
    tasks: tasks.map((task) => ({
      ...Object.fromEntries(COLUMNS.map((column) => [column, task[column] ?? null])),
      duration: duration(task),
    })),
  };
  return JSON.stringify(document, null, 2);
}

/**
 * The header has to match the row order, `duration` at the end. Missing values become empty
 * fields, and quoting is left to `csvOf`.
 */
export function toCsv({ tasks }: AnalyticsExport): string {
  const rows = tasks.map((task) => [
    ...COLUMNS.map((column) => task[column] ?? ''),
    duration(task),
  ]);
  return csvOf([[...COLUMNS, 'duration'], ...rows]);
}

/** A page to print, or to keep as a PDF. */
export function toReport({ period, stats, tasks }: AnalyticsExport): string {
  const day = (date: Date) => formatDate(date, 'MMMM d, y', 'en-US');
  const percent = (rate: number) => `${Math.round(rate * 100)}%`;
  // These go into the page without escaping. That works because they are fixed labels and numbers;
  // a text from a task would have to pass through `cells`.
  const figures = [
    ['Total tasks', String(stats.total)],
    ['Completed', `${stats.completed} (${percent(stats.successRate)})`],
    ['Failed', `${stats.failed} (${percent(stats.failRate)})`],
    ['Active / queued', String(stats.active)],
  ];
  const rows = tasks.map((task) => [
    task.name,
    statusText(task.status),
    formatDate(task.createdAt, 'MMM d, HH:mm', 'en-US'),
    duration(task),
  ]);
  // Escapes each text, so a name such as "<b>" is printed and not read as markup. The tag is
  // inserted as it is.
  const cells = (tag: string, texts: readonly string[]) =>
    `<tr>${texts.map((text) => `<${tag}>${escapeMarkup(text)}</${tag}>`).join('')}</tr>`;
  return `<!doctype html><html lang="en"><head><meta charset="utf-8">
<title>analytics-${localIsoDate(new Date())}</title><style>${REPORT_STYLE}</style></head><body>
<h1>Orvane analytics</h1><p>${day(period.from)} – ${day(period.to)}</p>
<dl>${figures.map(([name, value]) => `<div><dt>${name}</dt><dd>${value}</dd></div>`).join('')}</dl>
<table><thead>${cells('th', ['Name', 'Status', 'Created', 'Duration'])}</thead>
<tbody>${rows.map((row) => cells('td', row)).join('')}</tbody></table></body></html>`;
}

/**
 * Only the first column may wrap freely, as names can be long, and a row is not split between two
 * pages.
 */
const REPORT_STYLE = `
@page { margin: 18mm 16mm }
body { margin: 0; color: #16181d; font: 10pt/1.5 system-ui, sans-serif }
h1 { margin: 0; font-size: 18pt }
p { margin: 0 0 6mm; color: #5b616e }
dl { display: flex; gap: 12mm; margin: 0 0 8mm }
dt { color: #5b616e; font-size: 9pt }
dd { margin: 0; font-size: 14pt; font-weight: 600 }
table { width: 100%; border-collapse: collapse; font-size: 9pt }
th, td { padding: 1.5mm 2mm; border-bottom: 0.2mm solid #d5d8de; text-align: left; vertical-align: top }
td { overflow-wrap: anywhere }
td:not(:first-child) { white-space: nowrap }
tr { break-inside: avoid }`;

/**
 * The ampersand has to come first, or "<" would end up as "&amp;lt;". Quotes stay, so the result
 * is fit for the content of an element but not for an attribute.
 */
function escapeMarkup(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}
