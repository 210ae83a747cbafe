/*
 * Tests global shortcuts against a real X server, with two separately loaded copies of the modules
 * standing for two programs. The first takes the keys, the second is refused them and then plays
 * the keyboard.
 */
import { expect, it, vi } from 'vitest';

import { hasDisplayServer, useDisplay } from './display.fixture';

/** What another program has to say of the same display: every module of ours is loaded anew. */
async function anotherProgram() {
  vi.resetModules();
  const { createGlobalShortcuts } = await import('./global-shortcuts');
  const { openXSession } = await import('./x-session');
  return { shortcuts: createGlobalShortcuts(), session: await openXSession() };
}

it.skipIf(!hasDisplayServer)(
  'hears its keys whatever is locked, and shares them with nobody',
  async () => {
    await useDisplay();
    const keys = 'CommandOrControl+Shift+Space';
    const run = vi.fn<() => void>();
    const { shortcuts } = await anotherProgram();
    expect(await shortcuts.register(keys, run)).toBe(true);

    const other = await anotherProgram();
    expect(await other.shortcuts.register(keys, run)).toBe(false);
    // These are key codes of the test server's keyboard, not symbols.
    const [control, shift, capsLock, space] = [37, 50, 66, 65];
    const press = await new Promise<(down: boolean, key: number) => void>((resolve) =>
      other.session.client.require('xtest', (_error, { FakeInput, KeyPress, KeyRelease }) =>
        resolve((down, key) => FakeInput(down ? KeyPress : KeyRelease, key, 0, 0, 0, 0)),
      ),
    );
    for (const key of [control, shift, space]) press(true, key);
    // Caps Lock is pressed in the same loop that releases the others, and stays on after its own
    // release.
    for (const key of [space, shift, control, capsLock]) press(key === capsLock, key);
    press(false, capsLock);
    // Now the state is 7, Shift 1 with Lock 2 and Control 4. Masked with 13 it is 5 again, so the
    // shortcut runs a second time.
    for (const key of [control, shift, space]) press(true, key);
    await expect.poll(() => run).toHaveBeenCalledTimes(2);
  },
);
