import { APP_DOMAIN } from '#shared/page-address';

import { openXSession, type XSession } from './x-session';

const WM_CLASS = 67;
const EVENTS = { none: 0, newWindows: 0x80000, properties: 0x400000 } as const;

/** Some windows of the browser only carry messages. */
const SMALLEST = 100;

/** Until it knows the title of a page, the browser names the window after its address. */
const ADDRESS = new RegExp(`^[\\w.-]*${APP_DOMAIN.replaceAll('.', '\\.')}|^about:blank`);

export interface WindowDressing {
  /** Gives the next window of the browser a colour from its first moment on, and a decent name. */
  dressNext(background: string): void;
  /** Resolves when it watches for that window, or never will. */
  ready(): Promise<unknown>;
}

/**
 * A window of the browser is on the screen long before anything is drawn in it: white, and named after
 * an address. Only the display itself can change that, and only under X11 does it happen.
 */
export function createWindowDressing(): WindowDressing {
  let follows: Promise<WindowDressing['dressNext']> | undefined;
  let lastDressed: Promise<void> | undefined;
  return {
    dressNext(background) {
      follows ??= openXSession().then(followWindows);
      // Without it a window opens as the browser has it.
      lastDressed = follows.then((dressNext) => dressNext(background)).catch(() => {});
    },
    ready: async () => lastDressed,
  };
}

async function followWindows({ client, root }: XSession): Promise<WindowDressing['dressNext']> {
  const atom = (name: string) =>
    new Promise<number>((resolve) =>
      client.InternAtom(false, name, (_error, found) => resolve(found)),
    );
  const [title, utf8] = await Promise.all([atom('_NET_WM_NAME'), atom('UTF8_STRING')]);
  /** The colour of the window that opens next. */
  let awaited: number | undefined;
  const ours = new Set<number>();

  const read = (window: number, property: number, use: (text: string) => void): void =>
    client.GetProperty(0, window, property, 0, 0, 256, (error, value) => {
      if (!error) use(value.data.toString());
      return true; // The window may have gone.
    });

  function recognise(window: number): void {
    read(window, WM_CLASS, (names) => {
      if (awaited === undefined || ours.has(window) || !names.includes('\0Orvane\0')) return;
      ours.add(window);
      client.ChangeWindowAttributes(window, { backgroundPixel: awaited });
      awaited = undefined;
      client.ChangeWindowAttributes(root, { eventMask: EVENTS.none });
      rename(window);
    });
  }

  function rename(window: number): void {
    read(window, title, (text) => {
      if (ADDRESS.test(text))
        client.ChangeProperty(0, window, title, utf8, 8, Buffer.from('Orvane'));
    });
  }

  client.on('event', ({ name, wid, atom: property, width = 0 }) => {
    if (name === 'CreateNotify' && width >= SMALLEST) {
      client.ChangeWindowAttributes(wid, { eventMask: EVENTS.properties });
      recognise(wid);
    } else if (name === 'PropertyNotify' && property === WM_CLASS) recognise(wid);
    else if (name === 'PropertyNotify' && property === title && ours.has(wid)) rename(wid);
  });

  return (background) => {
    // Opaque, where the window can be transparent.
    awaited = 0xff000000 + Number.parseInt(background.slice(1), 16);
    client.ChangeWindowAttributes(root, { eventMask: EVENTS.newWindows });
  };
}
