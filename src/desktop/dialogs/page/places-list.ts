/*
 * Builds groups of folder buttons and also keeps the buttons in one flat array, in the order they
 * appear, so that the arrow keys cross from group to group. A click only calls `open`; the mark
 * moves when the caller then calls `show`, which also picks the one button that Tab reaches.
 */
import { Download, FileText, Folder, HardDrive, House, Image, Monitor } from 'lucide-static';

import type { PlaceGroup, PlaceSymbol } from '../dialog-messages';
import { element, icon } from './element';

export const placeSymbols: Record<PlaceSymbol, string> = {
  home: House,
  desktop: Monitor,
  documents: FileText,
  downloads: Download,
  pictures: Image,
  folder: Folder,
  disk: HardDrive,
};

/** The folders at the side. Tab reaches them as one, the arrow keys move among them. */
export function createPlacesList(groups: readonly PlaceGroup[], open: (path: string) => void) {
  const buttons: HTMLButtonElement[] = [];
  const list = element(
    'nav',
    { className: 'places', ariaLabel: 'Places' },
    ...groups.flatMap(({ label, places }) => [
      element('h2', {}, label),
      ...places.map(({ label: name, path, symbol }) => {
        const button = element(
          'button',
          { type: 'button', className: 'place', title: path, value: path, tabIndex: -1 },
          icon(placeSymbols[symbol]),
          element('span', {}, name),
        );
        button.onclick = () => open(path);
        buttons.push(button);
        return button;
      }),
    ]),
  );

  list.addEventListener('keydown', (event) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step === undefined) return;
    event.preventDefault();
    const current = buttons.findIndex((button) => button === document.activeElement);
    // Adding the length keeps the index from going negative: with 5 buttons, up from the first
    // gives (0 - 1 + 5) % 5 = 4, the last.
    buttons[(current + step + buttons.length) % buttons.length]?.focus();
  });

  return {
    element: list,
    /** Marks the place that is shown. */
    show(path: string): void {
      const here = buttons.find(({ value }) => value === path);
      for (const button of buttons) {
        button.ariaCurrent = String(button === here);
        // A folder that is not in the list leaves the first button to Tab, or the keyboard could
        // not get into the list.
        button.tabIndex = button === (here ?? buttons[0]) ? 0 : -1;
      }
    },
  };
}
