import type { WorkArea } from '#shared/bridge-messages';

import type { Place, WindowBounds } from '../browser/protocol';

/**
 * The title bar that the system draws above each window. The browser speaks of what lies below it,
 * everybody else of the whole window.
 */
export interface WindowFrame {
  /** Measures the title bar on a window that fills the work area. */
  learn(place: Place, area: WorkArea): void;
  /** What the browser is asked for, so that the whole window gets these bounds. */
  inner(whole: Required<WindowBounds>): Required<WindowBounds>;
  outer(place: Place): Place;
  readonly height: number;
}

/** Anything higher is a bar of the desktop that the browser does not know. */
const HIGHEST = 80;

export function createWindowFrame(): WindowFrame {
  let height = 0;
  return {
    learn({ windowState, top }, area) {
      const measured = top - area.top;
      if (windowState === 'maximized' && measured >= 0 && measured <= HIGHEST) height = measured;
    },
    inner: (whole) => ({ ...whole, top: whole.top + height, height: whole.height - height }),
    outer: (place) => ({ ...place, top: place.top - height, height: place.height + height }),
    get height() {
      return height;
    },
  };
}
