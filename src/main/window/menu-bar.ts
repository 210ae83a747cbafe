/*
 * Keeps one item in the system's menu bar, with an icon, a tooltip and a menu that opens the
 * window or quits the application. Installing and disposing share one flag, so a second install
 * does nothing until the item has been disposed of.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { desktop, type MenuItem } from '../../desktop/desktop';
import { createLogger } from '../core/logger';

const logger = createLogger('menu-bar');

const ICON = 'trayTemplate.png';

let installed = false;

/** Puts Orvane into the system's menu bar, where there is one for applications. */
export function installMenuBarPresence(openWindow: () => void): void {
  const { menuBar } = desktop();
  if (!menuBar || installed) return;
  try {
    menuBar.install({
      icon: trayImage(),
      tooltip: 'Orvane',
      items: buildMenu(openWindow),
      onClick: openWindow,
    });
    // Set only once the install call has returned, so after a failure, which is just logged, a
    // later call can try again.
    installed = true;
  } catch (error) {
    logger.warn('Could not create the menu bar item', { error });
  }
}

export function disposeMenuBarPresence(): void {
  if (installed) desktop().menuBar?.remove();
  installed = false;
}

function trayImage(): string | undefined {
  const { folders, folder } = desktop().app;
  // Empty roots drop out. In each root the assets folder comes before the root itself, and the
  // first file that exists wins.
  const icon = [folders.resources, folder, process.cwd()]
    .filter(Boolean)
    .flatMap((root) => [join(root, 'assets', ICON), join(root, ICON)])
    .find((path) => existsSync(path));
  if (!icon) logger.warn('Menu bar icon asset not found; using an empty template image.');
  return icon;
}

const buildMenu = (openWindow: () => void): MenuItem[] => [
  { label: 'Open Orvane', run: openWindow },
  { separator: true },
  { label: 'Scheduled workflows and backups keep running', disabled: true },
  { separator: true },
  { label: 'Quit Orvane', accelerator: 'Command+Q', run: () => desktop().app.quit() },
];
