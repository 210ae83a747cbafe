import { DOCUMENT, DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

interface Size {
  readonly key: string;
  readonly start: number;
  readonly least: number;
  /** For a window of this height. */
  readonly most: (height: number) => number;
}

/** In pixels. */
const SIZES = {
  sidebar: { key: 'taskWorkspace.sidebarWidth', start: 320, least: 240, most: () => 560 },
  vibe: { key: 'taskWorkspace.vibeWidth', start: 500, least: 320, most: () => 720 },
  terminal: {
    key: 'taskWorkspace.terminalHeight',
    start: 240,
    least: 160,
    most: (height) => Math.max(180, Math.floor(height * 0.62)),
  },
} as const satisfies Record<string, Size>;

type Pane = keyof typeof SIZES;

/** Below this the panes stand under each other. */
const STACKED = 900;
const STEP = 24;

/** How wide and high the user wants the panes of a workspace: the same in all of them. */
@Injectable()
export class WorkspaceSizes {
  private readonly document = inject(DOCUMENT);
  private dragging: AbortController | undefined;

  private readonly sizes = {
    sidebar: signal(readSize(SIZES.sidebar)),
    vibe: signal(readSize(SIZES.vibe)),
    terminal: signal(readSize(SIZES.terminal)),
  };
  readonly sidebar = this.sizes.sidebar.asReadonly();
  readonly vibe = this.sizes.vibe.asReadonly();
  readonly terminal = this.sizes.terminal.asReadonly();
  /** The user has moved a line between the columns, and means it. */
  readonly isArranged = computed(
    () => this.sidebar() !== SIZES.sidebar.start || this.vibe() !== SIZES.vibe.start,
  );

  constructor() {
    inject(DestroyRef).onDestroy(() => this.dragging?.abort());
  }

  /**
   * Follows the pointer until it is released, and only then keeps the size. Where the room is narrow
   * the pane may show smaller than the user wants it: the line goes on from where it is.
   */
  drag(pane: Pane, event: PointerEvent): void {
    if (!this.canResize(pane)) return;
    event.preventDefault();
    this.dragging?.abort();
    const ended = new AbortController();
    const { signal: until } = ended;
    this.dragging = ended;

    const start = Math.min(this.sizes[pane](), shownSize(pane, event.currentTarget));
    const mark = pane === 'terminal' ? 'qx-row-resizing' : 'qx-column-resizing';
    const page = this.document.documentElement;
    page.classList.add(mark);
    until.addEventListener('abort', () => page.classList.remove(mark));
    const move = ({ clientX, clientY }: PointerEvent) => {
      const right = clientX - event.clientX;
      const moved = { sidebar: right, vibe: -right, terminal: event.clientY - clientY }[pane];
      this.resize(pane, start + moved);
    };
    const end = () => {
      ended.abort();
      this.keep(pane);
    };
    addEventListener('pointermove', move, { signal: until });
    addEventListener('pointerup', end, { signal: until });
    addEventListener('pointercancel', end, { signal: until });
  }

  /** Arrows move the line that has the focus. */
  onKey(pane: Pane, event: KeyboardEvent): void {
    const [more, less] = {
      sidebar: ['ArrowRight', 'ArrowLeft'],
      vibe: ['ArrowLeft', 'ArrowRight'],
      terminal: ['ArrowUp', 'ArrowDown'],
    }[pane];
    if ((event.key !== more && event.key !== less) || !this.canResize(pane)) return;
    event.preventDefault();
    this.resize(pane, this.sizes[pane]() + (event.key === more ? STEP : -STEP));
    this.keep(pane);
  }

  reset(pane: Pane): void {
    this.sizes[pane].set(SIZES[pane].start);
    this.keep(pane);
  }

  private canResize(pane: Pane): boolean {
    return pane === 'terminal' || innerWidth > STACKED;
  }

  private resize(pane: Pane, size: number): void {
    const { least, most } = SIZES[pane];
    this.sizes[pane].set(Math.max(least, Math.min(size, most(innerHeight))));
  }

  private keep(pane: Pane): void {
    try {
      localStorage.setItem(SIZES[pane].key, String(this.sizes[pane]()));
    } catch {
      // Where storage is full or closed, the size lasts as long as the view.
    }
  }
}

/** Each line stands at its pane: beside a column, and inside the terminals. */
function shownSize(pane: Pane, line: EventTarget | null): number {
  const neighbours = {
    sidebar: ['previousElementSibling', 'offsetWidth'],
    vibe: ['nextElementSibling', 'offsetWidth'],
    terminal: ['parentElement', 'offsetHeight'],
  } as const;
  const [neighbour, size] = neighbours[pane];
  const element = line instanceof HTMLElement ? line[neighbour] : null;
  return element instanceof HTMLElement ? element[size] : Infinity;
}

function readSize({ key, start }: Size): number {
  try {
    const size = Number(localStorage.getItem(key));
    return Number.isFinite(size) && size > 0 ? size : start;
  } catch {
    return start;
  }
}
