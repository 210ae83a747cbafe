/*
 * Builds the native menu from a few callbacks, so that it needs no knowledge of how windows are
 * made or loaded. `installAppMenu` decides whether there is a menu, and `menuItems` lays it out
 * for the platform and runtime.
 */
import { desktop, type DesktopWindow, type MenuItem } from '../../desktop/desktop';
import { isDevelopmentRuntime } from '../network/runtime';

interface ApplicationMenuOptions {
  getWindow(): DesktopWindow | undefined;
  loadRenderer(window: DesktopWindow): void;
  /**
   * Without it, the development item still shows but does nothing.
   */
  resetOnboarding?(): void;
}

/** Installs the native menu on macOS and in development. Elsewhere the application draws its own. */
export function installAppMenu(options: ApplicationMenuOptions): void {
  const development = isDevelopmentRuntime;
  const mac = process.platform === 'darwin';
  // Elsewhere an empty list is set; a desktop without an application menu is passed over.
  desktop().applicationMenu?.set(mac || development ? menuItems(options, mac, development) : []);
}

function menuItems(
  { getWindow, loadRenderer, resetOnboarding }: ApplicationMenuOptions,
  mac: boolean,
  development: boolean,
): MenuItem[] {
  // Looks for the window at each click, not when the menu is built, so a window opened later is
  // found. Without one, nothing happens.
  const withWindow = (act: (window: DesktopWindow) => void) => () => {
    const window = getWindow();
    if (window) act(window);
  };
  return [
    ...(mac ? [{ role: 'application' } as const] : []),
    { role: 'file' },
    { role: 'edit' },
    {
      label: 'View',
      items: [
        { label: 'Reload', accelerator: 'CmdOrCtrl+R', run: withWindow(loadRenderer) },
        {
          label: 'Force Reload',
          accelerator: 'CmdOrCtrl+Shift+R',
          run: withWindow((window) => window.reload({ ignoreCache: true })),
        },
        { role: 'toggleDeveloperTools' },
        { separator: true },
        { role: 'toggleFullScreen' },
      ],
    },
    ...(development
      ? [
          {
            label: 'Dev Tools',
            items: [{ label: 'Reset Onboarding State', run: () => resetOnboarding?.() }],
          },
        ]
      : []),
    { role: 'window' },
  ];
}
