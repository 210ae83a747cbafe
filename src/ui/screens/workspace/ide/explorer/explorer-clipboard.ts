import { Service, signal } from '@angular/core';

import type { WorkspaceTreeNode } from '#shared/records/workspace';

export interface ClipboardEntry extends WorkspaceTreeNode {
  readonly mode: 'cut' | 'copy';
  readonly taskId: string;
}

/** The entry that was cut or copied last in an explorer of this window. */
@Service()
export class ExplorerClipboardService {
  private readonly kept = signal<ClipboardEntry | null>(null);
  readonly entry = this.kept.asReadonly();

  set(entry: ClipboardEntry): void {
    this.kept.set(entry);
  }

  clear(): void {
    this.kept.set(null);
  }

  /** Whether the path was cut, or a folder that it lies in. */
  isCut(taskId: string, path: string): boolean {
    const entry = this.entry();
    return entry?.mode === 'cut' && entry.taskId === taskId && isAtOrBelow(path, entry.path);
  }

  /** The path is gone, with all that lay below it. */
  forgetPath(taskId: string, path: string): void {
    const entry = this.entry();
    if (entry?.taskId === taskId && isAtOrBelow(entry.path, path)) this.clear();
  }
}

function isAtOrBelow(path: string, folder: string): boolean {
  return path === folder || path.startsWith(`${folder}/`);
}
