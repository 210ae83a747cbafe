import { recordFieldValue, valueText } from '#shared/dashboards/record-value';

const REFERENCE = /\{\{\s*([\w.]+)\s*\}\}/g;
const WHOLE_REFERENCE = /^\{\{\s*([\w.]+)\s*\}\}$/;
const BARE_REFERENCE = /^(?:row|filter|user)\.[\w.]+$/;

/**
 * The value of an action's parameter. A template that is one reference, such as `{{ row.id }}` or
 * `row.id`, gives the value itself with its type; references within a text give a text.
 */
export function resolveActionValue(
  template: unknown,
  context: Readonly<Record<string, unknown>>,
): unknown {
  if (typeof template !== 'string') return template;
  const text = template.trim();
  const path = WHOLE_REFERENCE.exec(text)?.[1] ?? BARE_REFERENCE.exec(text)?.[0];
  if (path !== undefined) return valueAt(path, context);
  return template.replaceAll(REFERENCE, (_, path: string) => valueText(valueAt(path, context)));
}

function valueAt(path: string, context: unknown): unknown {
  return path.split('.').reduce((value, name) => recordFieldValue(value, name), context);
}
