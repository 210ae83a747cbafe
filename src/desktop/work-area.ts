import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

import type { WorkArea } from '#shared/bridge-messages';

import type { WindowBounds } from './browser/protocol';

export interface WorkAreaMemory {
  read(): WorkArea | undefined;
  learn(area: WorkArea): void;
}

/**
 * Only a page can tell how much room the display has. It is kept from one start to the next, because
 * the first window opens before there is a page.
 */
export function createWorkAreaMemory(file: () => string): WorkAreaMemory {
  let area: WorkArea | undefined;
  return {
    read: () => (area ??= readArea(file())),
    learn(current) {
      const text = JSON.stringify(current);
      if (text === JSON.stringify(area)) return;
      area = current;
      mkdirSync(dirname(file()), { recursive: true });
      writeFileSync(file(), text);
    },
  };
}

function readArea(file: string): WorkArea | undefined {
  try {
    const { left, top, width, height } = JSON.parse(readFileSync(file, 'utf8'));
    const area = { left, top, width, height };
    return Object.values(area).every(Number.isFinite) ? area : undefined;
  } catch {
    return undefined; // The first start on this machine.
  }
}

/** The place of a window in the middle of an area, or of another window. */
export function centreIn(
  area: WorkArea,
  { width, height }: { readonly width: number; readonly height: number },
): Required<WindowBounds> {
  return {
    left: Math.max(area.left, Math.round(area.left + (area.width - width) / 2)),
    top: Math.max(area.top, Math.round(area.top + (area.height - height) / 2)),
    width,
    height,
  };
}
