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

/** The arguments that the widget itself has not set: filters with their names fill them in. */
export function openArguments(
  given: Readonly<Record<string, unknown>>,
  filterValues: GlobalFilterValues,
  inputSchema: unknown,
): string[] {
  const properties = isRecord(inputSchema) ? inputSchema['properties'] : undefined;
  // A tool that does not say what it takes gets everything.
  return Object.keys(isRecord(properties) ? properties : filterValues).filter(
    (name) => given[name] === undefined || given[name] === '',
  );
}

/** The arguments with those that the dashboard's filters fill in. */
export const withFilters = (
  given: Readonly<Record<string, unknown>>,
  filterValues: GlobalFilterValues,
  open: readonly string[],
): Record<string, unknown> => ({
  ...given,
  ...Object.fromEntries(
    Object.entries(filterValues).filter(([name, value]) => open.includes(name) && !isBlank(value)),
  ),
});
