import { Service, computed, signal } from '@angular/core';

import { readStored, writeStored } from '../../services/stored-value';

const STORAGE_KEY = 'orvane:sidebar:collapsed';
/** A screen has folded what the user had open. A reload doesn't change that. */
const FOLDED_KEY = 'orvane:sidebar:folded';

/** A pointer that is only on its way into the screen has left by then, in milliseconds. */
const REST = 150;

/** Whether the sidebar shows icons only: by the user's choice, or because the window is narrow. */
@Service()
export class SidebarState {
  private readonly collapsedByUser = signal(
    (readStored(STORAGE_KEY, 'sessionStorage') ?? readStored(STORAGE_KEY)) === true,
  );
  private readonly narrowWindow = signal(false);

  /** A narrow window leaves no choice. */
  readonly canToggle = computed(() => !this.narrowWindow());
  readonly collapsed = computed(() => this.collapsedByUser() || this.narrowWindow());
  /** The pointer is over the sidebar, which widens over the content while it is collapsed. */
  readonly hovered = signal(false);
  private resting: ReturnType<typeof setTimeout> | undefined;
  /** Only icons can be seen. */
  readonly narrow = computed(() => this.collapsed() && !this.hovered());

  constructor() {
    const narrow = globalThis.matchMedia?.('(max-width: 760px)');
    if (!narrow) return;
    this.narrowWindow.set(narrow.matches);
    narrow.addEventListener('change', ({ matches }) => this.narrowWindow.set(matches));
  }

  toggle(): void {
    if (!this.canToggle()) return;
    this.set(!this.collapsedByUser());
    // The change shows at once, although the pointer may still be there.
    this.hover(false);
    writeStored(STORAGE_KEY, this.collapsedByUser());
    writeStored(FOLDED_KEY, false, 'sessionStorage');
  }

  hover(isOver: boolean): void {
    clearTimeout(this.resting);
    if (isOver) this.resting = setTimeout(() => this.hovered.set(true), REST);
    else this.hovered.set(false);
  }

  /** Makes room for a screen without changing the user's choice for the next window. */
  collapse(): void {
    writeStored(FOLDED_KEY, !this.collapsedByUser(), 'sessionStorage');
    this.set(true);
  }

  /** Takes the room back, unless the user has decided otherwise meanwhile. */
  restore(): void {
    if (readStored(FOLDED_KEY, 'sessionStorage') !== true) return;
    writeStored(FOLDED_KEY, false, 'sessionStorage');
    this.set(false);
  }

  /** A reload leaves the sidebar as it is. */
  private set(collapsed: boolean): void {
    this.collapsedByUser.set(collapsed);
    writeStored(STORAGE_KEY, collapsed, 'sessionStorage');
  }
}
