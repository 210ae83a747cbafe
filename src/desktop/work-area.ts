import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

import type { WindowBounds } from './browser/protocol';

export interface Size {
  readonly width: number;
  readonly height: number;
}

/**
 * The part of the display that windows may cover. Only a page can tell it, so it is kept from one
 * start to the next: the first window needs it before there is a page.
 */
export function createWorkArea(file: () => string) {
  let area: Size | undefined;
  let isRead = false;

  function read(): Size | undefined {
    if (isRead) return area;
    isRead = true;
    try {
      const { width, height } = JSON.parse(readFileSync(file(), 'utf8'));
      if (Number.isFinite(width) && Number.isFinite(height)) area = { width, height };
    } catch {
      // The first start on this machine.
    }
    return area;
  }

  return {
    read,
    learn({ width, height }: Size): void {
      const known = read();
      if (known?.width === width && known.height === height) return;
      area = { width, height };
      mkdirSync(dirname(file()), { recursive: true });
      writeFileSync(file(), JSON.stringify(area));
    },
    /** Puts a window into the middle, where that is known. */
    centre({ width, height }: Size): WindowBounds {
      const known = read();
      if (!known) return { width, height };
      return {
        width,
        height,
        left: Math.max(0, Math.round((known.width - width) / 2)),
        top: Math.max(0, Math.round((known.height - height) / 2)),
      };
    },
  };
}
