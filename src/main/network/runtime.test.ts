/*
 * Checks which combinations of packaging and development server count as production, and which
 * stored addresses are then usable. The runtime module fixes part of its answer while it loads, so
 * each case needs a fresh copy of it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

afterEach(() => vi.unstubAllEnvs());
beforeEach(() => vi.resetModules());

/**
 * The order matters: the variable must be set before the runtime module loads. The desktop module
 * is imported after the reset too, so that the runtime finds the desktop installed in that same
 * copy.
 */
async function start({ packaged, devServer }: { packaged: boolean; devServer: string }) {
  vi.stubEnv('ORVANE_DEV_SERVER', devServer);
  const { installDesktop } = await import('../../desktop/desktop');
  const { createFakeDesktop } = await import('../../desktop/fake-desktop');
  const desktop = createFakeDesktop();
  desktop.app.packaged = packaged;
  installDesktop(desktop);
  return import('./runtime');
}

test.each([
  { packaged: true, devServer: '', production: true, http: false },
  { packaged: false, devServer: '', production: false, http: true },
  { packaged: true, devServer: 'http://localhost:4200', production: false, http: true },
])('packaged: $packaged, development server: "$devServer"', async (setup) => {
  const { isProductionRuntime, isUsableStoredOrigin } = await start(setup);
  expect(isProductionRuntime()).toBe(setup.production);
  expect(isUsableStoredOrigin('https://api.example.org')).toBe(true);
  expect(isUsableStoredOrigin('http://api.example.org')).toBe(setup.http);
  // Text that is no address has no protocol, so production refuses it, while development takes
  // anything.
  expect(isUsableStoredOrigin('nowhere')).toBe(setup.http);
});
