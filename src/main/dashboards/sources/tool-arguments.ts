import type { GlobalFilterValues } from '#shared/dashboards/filters';
import { isRecord, valueText } from '#shared/dashboards/record-value';
import { API_VALUE_TYPES, type ApiValueType } from '#shared/records/api-endpoint';
import { parseJson } from '#shared/workflow/json-value';

import { itemsOf, resolveTemplateVariables } from './template-values';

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
    // A list from which nothing is chosen asks for nothing.
    Object.entries(filterValues).filter(
      ([name, value]) => open.includes(name) && valueText(value) !== '',
    ),
  ),
});

/** Of a value that may also be null. */
export function declaredType(inputSchema: unknown, name: string): ApiValueType | undefined {
  const { type, anyOf } = Object(Object(Object(inputSchema).properties)[name]);
  const choices = Array.isArray(anyOf) ? anyOf.map((choice) => Object(choice).type) : [];
  const types = [type, ...choices].flat().filter((one) => one !== undefined && one !== 'null');
  return types.length === 1 ? API_VALUE_TYPES.find((one) => one === types[0]) : undefined;
}

/** Filters and people write a list with commas, and some tools want it so. Others want a list. */
export const withLists = (
  given: Readonly<Record<string, unknown>>,
  inputSchema: unknown,
): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(given).map(([name, value]) => {
      const type = declaredType(inputSchema, name);
      if (type === 'array' && typeof value === 'string') return [name, listIn(value)];
      return [name, type === 'string' && Array.isArray(value) ? valueText(value) : value];
    }),
  );

function listIn(text: string): unknown[] {
  const list = parseJson(text);
  return Array.isArray(list) ? list : itemsOf(text);
}
