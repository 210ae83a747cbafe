/** One screen in a window of its own. */
export interface RouteWindowRequest {
  /** Names the window, such as "dashboard:DB1": asking again shows the same one. */
  readonly key: string;
  /** A route of the screens; it may carry a query. */
  readonly route: string;
  readonly title: string;
  readonly width?: number;
  readonly height?: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
}

let open: ((request: RouteWindowRequest) => void) | undefined;

/** Opens a screen in a window of its own, or shows the window that is already open under its key. */
export function openStandaloneWindow(request: RouteWindowRequest): { opened: true } {
  if (!open) throw new Error('Windows cannot be opened yet — the app is still starting.');
  open(request);
  return { opened: true };
}

export function registerStandaloneWindowOpener(
  opener: (request: RouteWindowRequest) => void,
): void {
  open = opener;
}
