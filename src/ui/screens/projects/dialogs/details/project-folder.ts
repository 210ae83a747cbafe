import { Injectable, computed, effect, inject, linkedSignal, signal } from '@angular/core';

import { projectFolderSlug } from '#shared/projects/file-slug';
import type { ProjectFolderInspection } from '#shared/projects/project-folder';

import { failureText } from '../../../../services/failure-text';
import { ProjectStore } from '../../../../services/project-store';
import { type FolderVerdict, folderVerdict, joinPath, splitPath } from './folder-rules';

/** How long the user has to stop typing before the folder is looked at, in milliseconds. */
const TYPING_PAUSE = 250;

/** Where a new project goes, and whether it can go there. */
@Injectable()
export class ProjectFolder {
  private readonly store = inject(ProjectStore);

  /** The folder is called after the project until the user says otherwise. */
  readonly projectName = signal('');
  readonly location = signal('');
  private readonly ownFolderName = signal<string | null>(null);
  readonly folderNameEdited = computed(() => this.ownFolderName() !== null);
  readonly folderName = computed(() => {
    const name = this.projectName().trim();
    return this.ownFolderName() ?? (name && projectFolderSlug(name));
  });
  readonly workspaceRoot = computed(() => joinPath(this.location(), this.folderName()));

  /** What was found, and the path that it is about. */
  private readonly checked = signal<{
    readonly path: string;
    readonly found?: ProjectFolderInspection;
    readonly failure?: string;
  } | null>(null);
  private readonly current = computed(() => {
    const checked = this.checked();
    return checked?.path === this.workspaceRoot() ? checked : null;
  });
  readonly verdict = computed((): FolderVerdict => folderVerdict(this.current()?.found));
  /** In full, as soon as it is known. */
  readonly path = computed(() => this.current()?.found?.path ?? this.workspaceRoot());
  /** Why the folder could not be looked at. */
  readonly failure = computed(() => this.current()?.failure ?? '');
  /** The user takes a folder with files as it is. That is said of this one folder. */
  readonly adoptExisting = linkedSignal({ source: this.workspaceRoot, computation: () => false });
  readonly isUsable = computed(() => {
    const { kind } = this.verdict();
    return kind === 'new' || kind === 'empty' || (kind === 'adopt' && this.adoptExisting());
  });

  private readonly checks = signal(0);
  private isPicked = false;

  constructor() {
    effect((onCleanup) => {
      const path = this.workspaceRoot();
      this.checks();
      if (!path) return;
      let isCurrent = true;
      const check = async () => {
        const result = await this.inspect(path);
        if (isCurrent) this.checked.set({ path, ...result });
      };
      const timer = setTimeout(check, this.isPicked ? 0 : TYPING_PAUSE);
      this.isPicked = false;
      onCleanup(() => {
        isCurrent = false;
        clearTimeout(timer);
      });
    });
  }

  /** The user may be faster. */
  async suggestLocation(): Promise<void> {
    const suggested = await this.store.defaultRoot().catch(() => '');
    if (!this.location().trim()) this.location.set(suggested);
  }

  nameFolder(name: string): void {
    this.ownFolderName.set(name);
  }

  /** An emptied name follows that of the project again. */
  leaveFolderName(): void {
    if (!this.folderName().trim()) this.ownFolderName.set(null);
  }

  /** Answers the name of the folder that the user chose, or null. */
  async pickFolder(): Promise<string | null> {
    const path = await this.store.selectFolder(this.workspaceRoot() || this.location().trim());
    if (!path) return null;
    const { parent, name } = splitPath(path);
    this.location.set(parent);
    this.ownFolderName.set(name);
    this.adoptExisting.set(false);
    this.check();
    return name;
  }

  /** Looks at the folder now, as it may have changed. */
  check(): void {
    this.isPicked = true;
    this.checked.set(null);
    this.checks.update((count) => count + 1);
  }

  private async inspect(
    path: string,
  ): Promise<{ found: ProjectFolderInspection } | { failure: string }> {
    try {
      return { found: await this.store.inspectFolder(path) };
    } catch (error) {
      return { failure: failureText(error, 'This folder could not be checked.') };
    }
  }
}
