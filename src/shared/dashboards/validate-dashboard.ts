/*
 * Normalises a dashboard definition of unknown shape, then collects everything the user has to
 * correct in it. The checks read the normalised form, and that form is returned even when there
 * are errors.
 */
import type { DashboardDefinition, DashboardWidget } from '#shared/dashboards/definition';
import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';

const MAX_WIDGETS = 50;

export interface DashboardValidation {
  readonly valid: boolean;
  /** Sentences for the user. */
  readonly errors: readonly string[];
  /** The normalised definition: the one to store. */
  readonly sanitized: DashboardDefinition;
}

export function validateDashboard(definition: unknown): DashboardValidation {
  const sanitized = normalizeDashboard(definition);
  const errors = sanitized.widgets.flatMap(widgetErrors);
  if (sanitized.widgets.length > MAX_WIDGETS) {
    // Put in front of the errors of single widgets; the missing name, added later, goes before
    // this one.
    errors.unshift(
      `A dashboard cannot contain more than ${MAX_WIDGETS} widgets for performance reasons.`,
    );
  }
  if (isEmpty(sanitized.name)) errors.unshift('Dashboard name is required.');
  return { valid: errors.length === 0, errors, sanitized };
}

/**
 * `position` counts from 0 but users count from 1, so the first widget is "Widget #1".
 */
function widgetErrors({ title, dataSource }: DashboardWidget, position: number): string[] {
  const errors: string[] = [];
  if (isEmpty(title)) errors.push(`Widget #${position + 1} must have a title.`);
  // A widget can have both errors, as a missing title does not end the checks.
  const missing = missingSource(dataSource);
  if (missing) errors.push(`Widget "${title}" ${missing}`);
  return errors;
}

function missingSource(source: DashboardWidget['dataSource']): string | undefined {
  switch (source.sourceType) {
    case 'sql':
      return isEmpty(source.sqlQuery)
        ? 'has SQL source type but is missing a SQL query.'
        : undefined;
    case 'json':
      // One of the three is enough; only when all are blank is there nothing to read.
      return [source.rawJson, source.requestUrl, source.filePath].every(isEmpty)
        ? 'has JSON source type but is missing a URL, raw JSON, or file path.'
        : undefined;
    default:
      return source.connectorId ? undefined : 'is missing a connector source.';
  }
}

/**
 * Text of nothing but spaces is empty too.
 */
const isEmpty = (text: string | undefined) => !text?.trim();
