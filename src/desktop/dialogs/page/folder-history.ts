import { ArrowUp, ChevronLeft, ChevronRight } from 'lucide-static';

import { iconButton } from './element';

/** The buttons that lead back, forward and up, and the folders that they remember. */
export function createFolderHistory(show: (path: string) => void) {
  const visited: string[] = [];
  let position = -1;

  function move(step: number): void {
    const path = visited[position + step];
    if (path === undefined) return;
    position += step;
    show(path);
  }

  const back = iconButton(ChevronLeft, 'Back (Alt+Left)', () => move(-1));
  const forward = iconButton(ChevronRight, 'Forward (Alt+Right)', () => move(1));
  const up = iconButton(ArrowUp, 'Up (Alt+Up)', () => show('..'));

  return {
    back,
    forward,
    up,
    /** Notes the folder that is shown now. */
    visit(path: string): void {
      if (visited[position] !== path) visited.splice(++position, visited.length, path);
      back.disabled = position === 0;
      forward.disabled = position === visited.length - 1;
    },
  };
}
