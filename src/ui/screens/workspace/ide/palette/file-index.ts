import { DestroyRef, Injectable, inject, signal } from '@angular/core';

import { LatestRequest } from '../../../../services/latest-request';
import { TaskStore } from '../../../../services/task-store';
import { type IndexedFile, toIndex } from './find-files';

/** How long the workspace has to itself before its files are listed, in milliseconds. */
const HEAD_START = 1500;

/**
 * The names of all files of a workspace. Those of last time are there at once, so that nobody who
 * types fast has to wait for the new ones.
 */
@Injectable()
export class FileIndex {
  private readonly tasks = inject(TaskStore);
  private readonly request = new LatestRequest();
  private readonly state = { files: signal<readonly IndexedFile[]>([]), isReady: signal(false) };
  private start: ReturnType<typeof setTimeout> | undefined;

  readonly files = this.state.files.asReadonly();
  /** Whether the files were listed, or could not be. */
  readonly isReady = this.state.isReady.asReadonly();

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.start));
  }

  /** Lists the files before somebody asks. */
  prepare(taskId: string): void {
    this.start = setTimeout(() => void this.refresh(taskId), HEAD_START);
  }

  async refresh(taskId: string): Promise<void> {
    clearTimeout(this.start);
    const isLatest = this.request.begin();
    const index = taskId ? await this.tasks.fileIndex(taskId).catch(() => undefined) : undefined;
    if (!isLatest()) return;
    if (index) this.state.files.set(toIndex(index.files));
    this.state.isReady.set(true);
  }
}
