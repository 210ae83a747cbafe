import { DestroyRef, Service, computed, inject, signal } from '@angular/core';

/** Counts the views that take the whole window for themselves, such as a task's workspace. */
@Service()
export class OverlayPresenceService {
  private readonly views = signal(0);
  readonly count = this.views.asReadonly();
  readonly isAnyOpen = computed(() => this.count() > 0);

  open(): void {
    this.views.update((count) => count + 1);
  }

  close(): void {
    this.views.update((count) => Math.max(count - 1, 0));
  }
}

/** Counts the calling component for as long as it lives. */
export function countAsOverlay(): void {
  const overlays = inject(OverlayPresenceService);
  overlays.open();
  inject(DestroyRef).onDestroy(() => overlays.close());
}
