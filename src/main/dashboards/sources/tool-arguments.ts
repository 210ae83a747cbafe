import type { GlobalFilterValues } from '#shared/dashboards/filters';
import { isBlank, isRecord } from '#shared/dashboards/record-value';

import { resolveTemplateVariables } from './template-values';

/** The parameters of a widget with the `{{ }}` in their texts filled in. */
export const resolveParameters = (
  parameters: Readonly<Record<string, unknown>>,
  filterValues: GlobalFilterValues,
): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(parameters).map(([name, value]) => [
      name,
      typeof value === 'string' && value.includes('{{')
        ? resolveTemplateVariables(value, filterValues)
        : value,
    ]),
  );

/**
 * Hands the dashboard's filters to a tool that takes arguments of their names. What the widget itself
 * has set stays.
 */
export function overlayAcceptedFilters(
  given: Readonly<Record<string, unknown>>,
  filterValues: GlobalFilterValues,
  inputSchema: unknown,
): Record<string, unknown> {
  const accepted = isRecord(inputSchema) ? inputSchema['properties'] : undefined;
  const overlay = Object.entries(filterValues).filter(
    ([name, value]) =>
      !isBlank(value) &&
      (!isRecord(accepted) || Object.hasOwn(accepted, name)) &&
      (given[name] === undefined || given[name] === ''),
  );
  return { ...given, ...Object.fromEntries(overlay) };
}
