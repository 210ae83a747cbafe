import { recordFieldValue, valueText } from '#shared/dashboards/record-value';

const REFERENCE = /\{\{([^{}]+)\}\}/g;
const WHOLE_REFERENCE = /^\{\{([^{}]+)\}\}$/;
const BARE_REFERENCE = /^(?:row|filter|user)\.[\p{L}\p{M}\p{N}_.]+$/u;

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
  if (path !== undefined) return valueAt(path.trim(), context);
  return template.replaceAll(REFERENCE, (_, path: string) =>
    valueText(valueAt(path.trim(), context)),
  );
}

/** Fields of records have dots in their names, too: the longest name counts. */
function valueAt(path: string, context: unknown): unknown {
  const value = recordFieldValue(context, path);
  const [name = '', ...rest] = path.split('.');
  if (value !== undefined || rest.length === 0) return value;
  return valueAt(rest.join('.'), recordFieldValue(context, name));
}
