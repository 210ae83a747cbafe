/*
 * Keeps the state of the explorer for one workspace at a time: its top level, the open folders,
 * their listings, the selection and the entry being created. The visible rows are computed from
 * these signals, so each change builds a new Set or Map instead of altering the old one. The top
 * level comes in from outside through show, while deeper levels are requested as folders open.
 * Requests can end after the user has moved on, so each answer is checked against the current
 * workspace before it is stored.
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import type { WorkspaceTreeNode } from '#shared/records/workspace';

import { LatestRequest } from '../../../../services/latest-request';
import { TaskStore } from '../../../../services/task-store';
import { ExplorerClipboardService } from './explorer-clipboard';
import {
  type Listings,
  type NewEntry,
  type TreeNodes,
  foldersAbove,
  parentOf,
  reachableFolders,
  visibleRows,
} from './explorer-rows';

/** The files of a workspace as a tree, whose folders are listed when they are opened. */
@Injectable()
export class ExplorerTree {
  private readonly tasks = inject(TaskStore);
  private readonly clipboard = inject(ExplorerClipboardService);
  /**
   * Of several revalidations under way, only the one begun last may write its result.
   */
  private readonly revalidation = new LatestRequest();

  private readonly state = {
    taskId: signal(''),
    root: signal<TreeNodes>([]),
    expanded: signal<ReadonlySet<string>>(new Set()),
    loading: signal<ReadonlySet<string>>(new Set()),
    listings: signal<Listings>(new Map()),
  };
  readonly taskId = this.state.taskId.asReadonly();
  readonly expanded = this.state.expanded.asReadonly();
  /** Where the keyboard is; the file in the editor may be another one. */
  readonly selectedPath = signal<string | null>(null);
  readonly creating = signal<NewEntry | null>(null);

  readonly rows = computed(() =>
    visibleRows({
      root: this.state.root(),
      expanded: this.state.expanded(),
      listings: this.state.listings(),
      loading: this.state.loading(),
      creating: this.creating(),
    }),
  );
  /**
   * Rows for loading and for a new name are left out, so the keyboard can't select them.
   */
  readonly entries = computed(() =>
    this.rows().flatMap(({ kind, node }) => (kind === 'entry' ? [node] : [])),
  );
  /**
   * Undefined also when the selected path has no row, as after a folder above it was closed.
   */
  readonly selected = computed(() =>
    this.entries().find(({ path }) => path === this.selectedPath()),
  );

  /** Takes in the top level: as that of another workspace, or as it is by now. */
  show(taskId: string, root: TreeNodes): void {
    if (taskId === this.taskId()) {
      this.state.root.set(root);
      void this.revalidateExpanded();
    } else if (root.length > 0) {
      this.state.taskId.set(taskId);
      this.state.root.set(root);
      this.state.expanded.set(new Set());
      this.state.loading.set(new Set());
      this.state.listings.set(new Map());
      this.selectedPath.set(null);
      this.creating.set(null);
    }
  }

  toggle(path: string): void {
    if (this.expanded().has(path)) this.collapse(path);
    else this.expand(path);
  }

  expand(path: string): void {
    if (!path) return;
    this.state.expanded.update((paths) => new Set(paths).add(path));
    // A folder closed and opened again during its first request doesn't ask twice; the answer
    // under way is used.
    if (!this.state.listings().has(path) && !this.state.loading().has(path)) {
      void this.refreshFolder(path);
    }
  }

  /** Opens all folders on the way to the entry. */
  reveal(path: string): void {
    // For 'src/lib/b.ts' this opens 'src' and then 'src/lib'. The entry itself is not opened, even
    // if it is a folder.
    for (const folder of foldersAbove(path)) if (!this.expanded().has(folder)) this.expand(folder);
  }

  /** Lists an open folder again. One that can't be listed stays as it is. */
  async refreshFolder(path: string): Promise<void> {
    if (!path || !this.expanded().has(path)) return;
    const taskId = this.taskId();
    this.state.loading.update((paths) => new Set(paths).add(path));
    const listing = await this.list(path);
    // Another workspace has been shown meanwhile, and show has already emptied the loading set.
    if (taskId !== this.taskId()) return;
    this.state.loading.update((paths) => without(paths, path));
    // The folder may have been closed while it was listed; storing the answer then would keep a
    // listing for a closed folder.
    if (listing && this.expanded().has(path)) {
      this.state.listings.update((listings) => new Map(listings).set(path, listing));
    }
  }

  /** A folder that is opened again is listed again. */
  private collapse(path: string): void {
    this.state.expanded.update((paths) => without(paths, path));
    this.state.listings.update((listings) => {
      return new Map([...listings].filter(([folder]) => folder !== path));
    });
  }

  /** Lists all open folders again, and forgets what is gone. */
  private async revalidateExpanded(): Promise<void> {
    const isLatest = this.revalidation.begin();
    const taskId = this.taskId();
    const folders = [...this.expanded()];
    const answers = await Promise.all(folders.map((folder) => this.list(folder)));
    if (!isLatest() || taskId !== this.taskId()) return;

    // Read after the wait, so that listings which arrived in the meantime are kept.
    const listings = new Map(this.state.listings());
    folders.forEach((folder, index) => {
      const answer = answers[index];
      // A folder that could not be listed keeps its former listing.
      if (answer) listings.set(folder, answer);
    });
    // If 'src' no longer holds 'src/lib', then 'src/lib' and all open folders below it drop out,
    // with their listings.
    const reachable = reachableFolders(this.state.root(), this.expanded(), listings);
    this.state.expanded.set(reachable);
    this.state.listings.set(new Map([...listings].filter(([folder]) => reachable.has(folder))));
    if (!this.selected()) this.selectedPath.set(null);
    this.forgetMissingCut();
  }

  private forgetMissingCut(): void {
    const entry = this.clipboard.entry();
    if (entry?.taskId !== this.taskId()) return;
    const parent = parentOf(entry.path);
    const siblings = parent ? this.state.listings().get(parent) : this.state.root();
    // Without a listing of the parent nothing is known, so the clipboard is kept. Despite the
    // method's name, a copied entry is dropped too.
    if (siblings && !siblings.some(({ path }) => path === entry.path)) this.clipboard.clear();
  }

  private async list(path: string): Promise<readonly WorkspaceTreeNode[] | undefined> {
    try {
      return (await this.tasks.treeChildren(this.taskId(), path)).nodes;
    } catch {
      // Undefined stands for a failed request, which callers must tell from the empty list of an
      // empty folder.
      return undefined;
    }
  }
}

function without(paths: ReadonlySet<string>, path: string): ReadonlySet<string> {
  return new Set([...paths].filter((known) => known !== path));
}
