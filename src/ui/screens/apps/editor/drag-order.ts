import { Injectable, inject, signal } from '@angular/core';

import { OpenApp } from './open-app';
import { reorder } from './layout-edits';

export type DraggedKind = 'field' | 'section' | 'page';

/** Puts fields, sections and pages in order by dragging them onto each other. */
@Injectable()
export class DragOrder {
  private readonly open = inject(OpenApp);

  readonly dragging = signal<{ readonly kind: DraggedKind; readonly id: string } | null>(null);
  /** The row under the dragged one. */
  readonly dragOverId = signal<string | null>(null);

  startDrag(kind: DraggedKind, id: string, event: DragEvent): void {
    this.dragging.set({ kind, id });
    // Some browsers drag nothing that has no data.
    event.dataTransfer?.setData('text/plain', '');
  }

  dragOver(kind: DraggedKind, id: string, event: DragEvent): void {
    if (this.dragging()?.kind !== kind) return;
    event.preventDefault();
    this.dragOverId.set(id);
  }

  /** An item that is dragged down lands behind the target, one that is dragged up before it. */
  dropReorder(kind: DraggedKind, targetId: string, event: DragEvent): void {
    event.preventDefault();
    const dragged = this.dragging();
    if (dragged?.kind === kind) {
      this.open.edit(({ fields, layout }) => {
        const lists = { field: fields, section: layout.sections, page: layout.pages };
        reorder(lists[kind], dragged.id, targetId);
      });
    }
    this.endDrag();
  }

  endDrag(): void {
    this.dragging.set(null);
    this.dragOverId.set(null);
  }
}
