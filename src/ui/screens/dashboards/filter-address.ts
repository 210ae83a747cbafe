/*
 * Translates filter values to address parameters and back. Names carry the prefix, so that other
 * parameters of the address are left alone when reading. Writing compares each value with the
 * default of its filter and gives null for a match; the query string then drops those nulls.
 */
import type { GlobalFilter } from '#shared/dashboards/definition';
import type { GlobalFilterValues } from '#shared/dashboards/filters';
import { isBlank, valueText } from '#shared/dashboards/record-value';

/** Filter values in the address of a dashboard, such as "f.region=EU": those that are no defaults. */

const PREFIX = 'f.';

type AddressParameters = Readonly<Record<string, string | readonly string[]>>;

export function filterValuesFromAddress(parameters: AddressParameters): GlobalFilterValues {
  // From "f.region" and "tab", only "region" comes back. An array stays an array.
  return Object.fromEntries(
    Object.entries(parameters)
      .filter(([name]) => name.startsWith(PREFIX))
      .map(([name, value]) => [name.slice(PREFIX.length), value]),
  );
}

/** One parameter for each filter. Those that are null do not belong into the address. */
export function filterValuesToQueryParams(
  filters: readonly GlobalFilter[],
  values: GlobalFilterValues,
): Record<string, string | readonly string[] | null> {
  return Object.fromEntries(
    filters.map(({ key, defaultValue }) => {
      // Own keys alone count, so a filter with a key such as "constructor" does not pick up an
      // inherited member.
      const value = Object.hasOwn(values, key) ? values[key] : undefined;
      const isDefault =
        (isUnset(value) && isUnset(defaultValue)) || textOf(value) === textOf(defaultValue);
      const text = Array.isArray(value) ? value.map(valueText) : valueText(value);
      return [`${PREFIX}${key}`, isDefault ? null : text];
    }),
  );
}

export function filterValuesToQueryString(
  filters: readonly GlobalFilter[],
  values: GlobalFilterValues,
): string {
  // An array becomes one pair for each entry: EU and US give "f.region=EU&f.region=US".
  const parameters = Object.entries(filterValuesToQueryParams(filters, values)).flatMap(
    ([name, value]) => (value === null ? [] : [value].flat().map((text) => [name, text])),
  );
  return new URLSearchParams(parameters).toString();
}

const isUnset = (value: unknown) => isBlank(value) || (Array.isArray(value) && value.length === 0);
/**
 * Compared as JSON, so arrays match by content and order, and null equals undefined.
 */
const textOf = (value: unknown) => JSON.stringify(value ?? '');
