import { Service, computed, signal } from '@angular/core';

const STORAGE_KEY = 'orvane:sidebar:collapsed';

/** Whether the sidebar shows icons only: by the user's choice, or because the window is narrow. */
@Service()
export class SidebarState {
  private readonly collapsedByUser = signal(readCollapsed());
  private readonly narrowWindow = signal(false);

  readonly collapsed = computed(() => this.collapsedByUser() || this.narrowWindow());

  constructor() {
    const narrow = globalThis.matchMedia?.('(max-width: 760px)');
    if (!narrow) return;
    this.narrowWindow.set(narrow.matches);
    narrow.addEventListener('change', ({ matches }) => this.narrowWindow.set(matches));
  }

  toggle(): void {
    this.collapsedByUser.update((collapsed) => !collapsed);
    try {
      localStorage.setItem(STORAGE_KEY, String(this.collapsedByUser()));
    } catch {
      // The choice then lasts as long as the window.
    }
  }

  /** Makes room for a screen without changing the user's choice for the next window. */
  collapse(): void {
    this.collapsedByUser.set(true);
  }
}

function readCollapsed(): boolean {
  try {
    return localStorage.getItem(STORAGE_KEY) === 'true';
  } catch {
    return false;
  }
}
