import { templateReference } from '#shared/workflow/step-inputs';

export const DEFAULT_SOURCE = 'input.params';

/**
 * The template path of a field that was found in the source: "input.params.items[0].sku" for
 * "items[].sku". Of each list, it leads to the first element.
 */
export function sourceValueExpression(source: string, path: string): string {
  const root = templateReference(source) ?? (source.trim() || DEFAULT_SOURCE);
  if (path === '$') return root;
  const inside = path.replace(/^\$(?=\[\])/, '').replaceAll('[]', '[0]');
  return inside.startsWith('[') ? `${root}${inside}` : `${root}.${inside}`;
}
