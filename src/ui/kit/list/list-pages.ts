import { type Signal, computed, signal } from '@angular/core';

/** Shows a list in pages. One that gets shorter shows its last page, and keeps the asked one in mind. */
export class ListPages<Item> {
  private readonly requested = signal(1);
  private readonly sizeState;
  readonly size;

  readonly current = computed(() => {
    const pages = Math.max(1, Math.ceil(this.items().length / this.size()));
    return Math.min(this.requested(), pages);
  });
  readonly shown = computed(() => {
    const start = (this.current() - 1) * this.size();
    return this.items().slice(start, start + this.size());
  });

  constructor(
    private readonly items: Signal<readonly Item[]>,
    size: number,
  ) {
    this.sizeState = signal(size);
    this.size = this.sizeState.asReadonly();
  }

  goTo(page: number): void {
    this.requested.set(page);
  }

  /** Begins again at the first page: the others hold something else now. */
  setSize(size: number): void {
    this.sizeState.set(size);
    this.goTo(1);
  }
}
