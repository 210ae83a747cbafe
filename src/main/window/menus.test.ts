/*
 * Checks the application menu per platform, and the menu bar item from install to removal, against
 * a fake desktop. A fresh fake goes in before each test, because the code under test reaches the
 * system through the installed desktop.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop, type FakeDesktop } from '../../desktop/fake-desktop';
import { installAppMenu } from './application-menu';
import { disposeMenuBarPresence, installMenuBarPresence } from './menu-bar';

/**
 * The mock below is moved above the imports, so the object it returns has to be hoisted too. Tests
 * then change its flag in place.
 */
const runtime = vi.hoisted(() => ({ isDevelopmentRuntime: false }));
vi.mock('../network/runtime', () => runtime);

let fake: FakeDesktop;
beforeEach(() => {
  fake = createFakeDesktop();
  installDesktop(fake);
});
afterEach(() => {
  installDesktop(undefined);
  vi.restoreAllMocks();
});

/**
 * An item without a label goes by its role, which is why 'file' stands beside 'View' in the lists.
 */
const labels = () => fake.applicationMenu.items.map(({ label, role }) => label ?? role);

it.each<{ platform: NodeJS.Platform; development: boolean; menus: string[] }>([
  { platform: 'linux', development: false, menus: [] },
  {
    platform: 'linux',
    development: true,
    menus: ['file', 'edit', 'View', 'Dev Tools', 'window'],
  },
  {
    platform: 'darwin',
    development: false,
    menus: ['application', 'file', 'edit', 'View', 'window'],
  },
])('has the menus $menus on $platform', ({ platform, development, menus }) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue(platform);
  runtime.isDevelopmentRuntime = development;
  installAppMenu({ getWindow: () => undefined, loadRenderer: () => {} });
  expect(labels()).toEqual(menus);
});

it('stands in the menu bar until the application ends', () => {
  const openWindow = vi.fn();
  installMenuBarPresence(openWindow);
  fake.menuBar.installed?.items[0]?.run?.();
  expect(openWindow).toHaveBeenCalledOnce();
  disposeMenuBarPresence();
  expect(fake.menuBar.installed).toBeUndefined();
});
