/*
 * Evaluates a widget's expression against the form and turns the outcome into text. A failure
 * comes back as text too, so the caller cannot tell it from a value by type.
 */
import { evaluateExpression } from '#shared/expressions/evaluate-expression';
import type { FormValues } from '#shared/forms/form-values';
import type { MicroWidgetConfig } from '#shared/forms/widget-config';
import { plainText } from '#shared/workflow/json-value';

/** What the expression of a widget gives for the values of a form. */
export function evaluatedCustomValue(
  { expression = '', format = '', currencySymbol = '' }: MicroWidgetConfig,
  data: unknown,
  values: FormValues,
): string {
  // The form's values are reachable under two names, `input` and `values`.
  const { success, value, error } = evaluateExpression(expression, { input: values, values, data });
  if (!success) return `Error: ${error}`;
  if (typeof value === 'number') return formatEvaluatedNumber(value, format, currencySymbol);
  // `typeof null` is 'object', so null is kept out of the JSON branch.
  return typeof value === 'object' && value !== null
    ? (JSON.stringify(value, null, 2) ?? '')
    : plainText(value);
}

const FORMATS: Readonly<Record<string, Intl.NumberFormatOptions>> = {
  integer: { maximumFractionDigits: 0 },
  decimal: { minimumFractionDigits: 2, maximumFractionDigits: 2 },
  currency: { minimumFractionDigits: 2, maximumFractionDigits: 2 },
  percent: { maximumFractionDigits: 2 },
  compact: { notation: 'compact', maximumFractionDigits: 1 },
};

/** A percentage is written as it was calculated: 12.5 is 12.5 %. */
function formatEvaluatedNumber(value: number, format: string, currencySymbol: string): string {
  // The locale is that of the runtime, so separators differ between machines. An unknown format
  // allows ten decimals, which shows 0.1 + 0.2 as 0.3.
  const text = value.toLocaleString(undefined, FORMATS[format] ?? { maximumFractionDigits: 10 });
  // Without a symbol, trimming removes the space before the number.
  if (format === 'currency') return `${currencySymbol} ${text}`.trim();
  return format === 'percent' ? `${text}%` : text;
}
