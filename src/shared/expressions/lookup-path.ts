import { hasOwn } from '#shared/templates/paths';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

/** A name, then more names behind points and list positions in brackets. */
export const PLAIN_PATH_PATTERN = /^[A-Za-z_$][\w$]*(?:\.[A-Za-z_$][\w$]*|\[\d+\])*$/;

/**
 * The value at a path of a form's data, or undefined. Lists have their positions as names, with or
 * without brackets, and their length.
 */
export function lookupPath(root: unknown, path: string): unknown {
  const names = path
    .trim()
    .replace(/\[(\w+)\]/g, '.$1')
    .replace(/^\./, '')
    .split('.');
  if (path === '' || names.some((name) => unsafeVariableKeys.has(name))) return undefined;
  // A key that itself holds points comes first, at the root and right below it.
  if (hasOwn(root, path)) return root[path];
  const point = path.indexOf('.');
  const child = point > 0 ? ownValue(root, path.slice(0, point)) : undefined;
  const rest = path.slice(point + 1);
  return hasOwn(child, rest) ? child[rest] : names.reduce(ownValue, root);
}

const ownValue = (value: unknown, name: string): unknown =>
  hasOwn(value, name) ? value[name] : undefined;
