/*
 * Tests the cover on a real X server by reading a pixel of the screen. The window opens before the
 * dressing watches, after it, or inside a frame, so both the search through existing windows and
 * the creation event are exercised.
 */
import { expect, it, vi } from 'vitest';

import { hasDisplayServer, useDisplay } from './display.fixture';

const WM_CLASS = 67;
const STRING = 31;

it.skipIf(!hasDisplayServer).each(['before', 'after', 'in a frame before'])(
  'covers a window that opens %s anybody watches, until its page is drawn',
  async (moment) => {
    await useDisplay();
    vi.resetModules(); // They keep the display before.
    const { createWindowDressing } = await import('./window-dressing');
    const { openXSession } = await import('./x-session');
    const { client, root } = await openXSession();
    const window = client.AllocID();
    const openWindow = () => {
      // What the browser draws by itself.
      const values = { backgroundPixel: 0xff353535 };
      const frame = moment.includes('frame') ? client.AllocID() : root;
      if (frame !== root) {
        client.CreateWindow(frame, root, 0, 0, 400, 300, 0, 0, 0, 0, values);
        client.MapWindow(frame);
      }
      client.CreateWindow(window, frame, 0, 0, 400, 300, 0, 0, 0, 0, values);
      // The dressing looks for the second name between its two zero bytes.
      const names = Buffer.from('page\0Orvane\0');
      client.ChangeProperty(0, window, WM_CLASS, STRING, 8, names);
      client.MapWindow(window);
    };
    // Reads the pixel in the middle of the window from the root, so whatever lies on top counts.
    // The low three bytes give the colour without its alpha.
    const color = () =>
      new Promise((resolve) =>
        client.GetImage(2, root, 200, 150, 1, 1, 0xffffffff, (_error, { data }) =>
          resolve(data.readUIntLE(0, 3).toString(16)),
        ),
      );

    const dressing = createWindowDressing();
    if (moment !== 'after') openWindow();
    const uncover = dressing.dressNext('#102030');
    // In the `after` case the window must not open until the root is being watched.
    await dressing.ready();
    if (moment === 'after') openWindow();
    await expect.poll(color).toBe('102030');
    // A new background is not painted at once: it appears when the cover goes and the server fills
    // the uncovered area.
    client.ChangeWindowAttributes(window, { backgroundPixel: 0xffabcdef });
    expect(await color()).toBe('102030');
    uncover();
    await expect.poll(color).toBe('abcdef');
  },
);
