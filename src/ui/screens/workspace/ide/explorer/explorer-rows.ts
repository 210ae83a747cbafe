import type { WorkspaceTreeNode } from '#shared/records/workspace';

export type TreeNodes = readonly WorkspaceTreeNode[];
export type Listings = ReadonlyMap<string, TreeNodes>;

/** An entry that is being created: its row takes the name. */
export interface NewEntry {
  readonly type: WorkspaceTreeNode['type'];
  /** Empty for the workspace folder itself. */
  readonly parent: string;
}

/** What the explorer knows of a workspace. Listings are there for open folders only. */
export interface TreeState {
  readonly root: TreeNodes;
  readonly expanded: ReadonlySet<string>;
  readonly listings: Listings;
  readonly loading: ReadonlySet<string>;
  readonly creating: NewEntry | null;
}

/** A line of the tree. Paths of lines that stand for no entry begin with two underscores. */
export interface ExplorerRow {
  readonly kind: 'entry' | 'loading' | 'creating';
  readonly node: WorkspaceTreeNode;
  /** 0 for the top level. */
  readonly depth: number;
}

export function visibleRows(state: TreeState): readonly ExplorerRow[] {
  const rows: ExplorerRow[] = [];
  const addLevel = (parent: string, nodes: TreeNodes | undefined, depth: number) => {
    if (state.creating?.parent === parent) {
      const node = { name: '', path: '__creating__', type: state.creating.type };
      rows.push({ kind: 'creating', node, depth });
    }
    if (!nodes && state.loading.has(parent)) {
      const node = { name: '', path: `__loading__:${parent}`, type: 'dir' } as const;
      rows.push({ kind: 'loading', node, depth });
    }
    for (const node of nodes ?? []) {
      rows.push({ kind: 'entry', node, depth });
      if (node.type !== 'dir' || !state.expanded.has(node.path)) continue;
      addLevel(node.path, state.listings.get(node.path), depth + 1);
    }
  };
  addLevel('', state.root, 0);
  return rows;
}

/** The open folders that are still there and lie in no closed one. */
export function reachableFolders(
  root: TreeNodes,
  expanded: ReadonlySet<string>,
  listings: Listings,
): ReadonlySet<string> {
  const reachable = new Set<string>();
  const visit = (nodes: TreeNodes) => {
    for (const { type, path } of nodes) {
      if (type !== 'dir' || !expanded.has(path)) continue;
      reachable.add(path);
      visit(listings.get(path) ?? []);
    }
  };
  visit(root);
  return reachable;
}

/** The folder that holds the entry; empty for the workspace folder. */
export function parentOf(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf('/')));
}

/** The folders on the way to the entry, the outermost first. */
export function foldersAbove(path: string): readonly string[] {
  const parts = path.split('/').slice(0, -1);
  return parts.map((_, index) => parts.slice(0, index + 1).join('/'));
}

export function joinPath(folder: string, name: string): string {
  return folder ? `${folder}/${name}` : name;
}

/** The entry's place on this machine, written the way of its system. */
export function absolutePath(root: string, path: string): string {
  if (!root || !path) return root || path;
  const separator = root.includes('\\') ? '\\' : '/';
  return root.replace(/[\\/]$/, '') + separator + path.replaceAll('/', separator);
}
