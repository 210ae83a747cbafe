import { Injectable, computed, inject, signal } from '@angular/core';

import { moveWidget } from './layout-edits';
import { OpenDashboard } from './open-dashboard';

interface Place {
  readonly sectionId: string;
  /** Among the widgets of the section. */
  readonly index: number;
}

/** Puts widgets into another order, or another section, by dragging them. */
@Injectable()
export class TileDrag {
  private readonly open = inject(OpenDashboard);
  private readonly from = signal<(Place & { readonly widgetId: string }) | undefined>(undefined);
  private readonly over = signal<Place | undefined>(undefined);

  readonly widgetId = computed(() => this.from()?.widgetId);
  /** The section that would take the widget behind its last one. */
  readonly endOf = computed(() => {
    const over = this.over();
    return over?.index === Number.MAX_SAFE_INTEGER ? over.sectionId : undefined;
  });

  start(event: DragEvent, widgetId: string, place: Place): void {
    this.from.set({ ...place, widgetId });
    this.open.selectedId.set(widgetId);
    if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move';
    // Some browsers drag nothing that has no data.
    event.dataTransfer?.setData('text/plain', '');
  }

  /** Without an index, the end of the section. */
  moveOver(event: DragEvent, sectionId: string, index = Number.MAX_SAFE_INTEGER): void {
    if (!this.from()) return;
    event.preventDefault();
    event.stopPropagation();
    const over = this.over();
    if (over?.sectionId !== sectionId || over.index !== index) this.over.set({ sectionId, index });
  }

  /** On which side of a tile the widget would land: behind it when it comes from before it. */
  sideOf(sectionId: string, index: number): 'before' | 'after' | undefined {
    const [from, over] = [this.from(), this.over()];
    if (!from || over?.sectionId !== sectionId || over.index !== index) return undefined;
    if (from.sectionId !== sectionId) return 'before';
    if (from.index === index) return undefined;
    return from.index < index ? 'after' : 'before';
  }

  drop(event: DragEvent): void {
    const [from, over] = [this.from(), this.over()];
    this.end();
    if (!from || !over) return;
    event.preventDefault();
    event.stopPropagation();
    this.open.edit((draft) => moveWidget(draft, from.widgetId, over.sectionId, over.index));
  }

  end(): void {
    this.from.set(undefined);
    this.over.set(undefined);
  }
}
