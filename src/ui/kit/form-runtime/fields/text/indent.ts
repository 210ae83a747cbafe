import type { FormValues } from '#shared/forms/form-values';
import { valueOfKey } from '#shared/forms/form-values';
import { plainText } from '#shared/workflow/json-value';

/** What Tab writes in a field for code. A form can ask for it in a field named "indentWidth". */
export function indentOf(values: Readonly<FormValues>): string {
  const wanted = plainText(valueOfKey(values, 'indentWidth'));
  if (wanted === 'Tabs') return '\t';
  const width = Number.parseInt(wanted, 10);
  return ' '.repeat(width > 0 ? Math.min(width, 16) : 2);
}
