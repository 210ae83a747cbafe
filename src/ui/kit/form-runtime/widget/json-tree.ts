import { counted } from '#shared/text/counted';
import { plainText } from '#shared/workflow/json-value';

/** A line of a JSON tree. */
export interface JsonTreeNode {
  /** Same as `path`. */
  readonly id: string;
  readonly key: string;
  /** "root", then the names and positions on the way, with dots. */
  readonly path: string;
  readonly value: unknown;
  readonly type: string;
  readonly depth: number;
  readonly hasChildren: boolean;
  readonly childCount: number;
  readonly isExpanded: boolean;
}

const NONE: ReadonlySet<string> = new Set();

/**
 * The lines that show. A search looks through all of the value, also through what is collapsed. It
 * ends after `most` lines.
 */
export function flattenJsonTree(
  value: unknown,
  search = '',
  expanded = NONE,
  defaultDepth = 2,
  most = Infinity,
): JsonTreeNode[] {
  const query = search.toLowerCase().trim();
  const nodes: JsonTreeNode[] = [];
  const open: Pick<JsonTreeNode, 'key' | 'path' | 'value' | 'depth'>[] = [
    { key: 'root', path: 'root', value, depth: 0 },
  ];
  // Values from outside may be nested deeper than functions can call themselves.
  for (let next = open.pop(); next && nodes.length < most; next = open.pop()) {
    const { key, path, depth } = next;
    const type = jsonValueType(next.value);
    const hasChildren = type === 'object' || type === 'array';
    const isExpanded = expanded.size > 0 ? expanded.has(path) : depth < defaultDepth;
    const members = hasChildren ? Object.entries(next.value as object) : [];
    const isListed =
      query === '' ||
      [key, path, hasChildren ? '' : plainText(next.value)].some((text) =>
        text.toLowerCase().includes(query),
      );
    if (isListed) {
      const childCount = members.length;
      nodes.push({ id: path, ...next, type, hasChildren, childCount, isExpanded });
    }
    if (!isExpanded && query === '') continue;
    for (const [name, member] of members.toReversed()) {
      open.push({
        key: type === 'array' ? `[${name}]` : name,
        path: `${path}.${name}`,
        value: member,
        depth: depth + 1,
      });
    }
  }
  return nodes;
}

function jsonValueType(value: unknown): string {
  if (value == null) return 'null';
  return Array.isArray(value) ? 'array' : typeof value;
}

export function formatJsonNodeValue({ type, value, childCount }: JsonTreeNode): string {
  if (type === 'array') return counted(childCount, 'item');
  if (type === 'object') return counted(childCount, 'member');
  return type === 'string' ? `"${plainText(value)}"` : String(value ?? null);
}

/** What is copied: a text without its quotes. */
export const getNodeValueString = ({ type, value, hasChildren }: JsonTreeNode): string => {
  if (type === 'null') return 'null';
  return hasChildren ? (JSON.stringify(value, null, 2) ?? '') : plainText(value);
};
