import { APP_DOMAIN } from '#shared/page-address';

import { openXSession, type XSession } from './x-session';

const WM_CLASS = 67;
const EVENTS = { none: 0, newWindows: 0x80000, properties: 0x400000 } as const;

/** Some windows of the browser only carry messages. */
const SMALLEST = 100;

/** Until it knows the title of a page, the browser names the window after its address. */
const ADDRESS = new RegExp(`^[\\w.-]*${APP_DOMAIN.replaceAll('.', '\\.')}|^about:blank`);

/** Window managers lay a window into a frame, and some that into another one. */
const FRAMES = 2;

/** Larger than any window: what is outside of the one that it lies in does not count. */
const COVER_SIDE = 16_000;

export interface WindowDressing {
  /**
   * Gives the next window of the browser a colour from its first moment on, and a decent name. The
   * colour covers what the browser draws by itself until the answered function is called.
   */
  dressNext(background: string): () => void;
  /** Resolves when it watches for that window, or never will. */
  ready(): Promise<unknown>;
}

/** A window that is about to open. */
interface Awaited {
  readonly color: number;
  isUncovered: boolean;
  /** Removes the cover once there is one. */
  uncover(): void;
}

/**
 * A window of the browser is on the screen long before its page: white, then grey, and named after an
 * address. Only the display itself can change that, and only under X11 does it happen.
 */
export function createWindowDressing(): WindowDressing {
  let follows: Promise<(next: Awaited) => void> | undefined;
  let lastDressed: Promise<void> | undefined;
  return {
    dressNext(background) {
      // Opaque, where the window can be transparent.
      const color = 0xff000000 + Number.parseInt(background.slice(1), 16);
      const next: Awaited = { color, isUncovered: false, uncover() {} };
      const following = (follows ??= openXSession().then(followWindows));
      const dress = async () => (await following)(next);
      // Without it a window opens as the browser has it.
      lastDressed = dress().catch(() => {});
      return () => {
        next.isUncovered = true;
        next.uncover();
      };
    },
    ready: async () => lastDressed,
  };
}

async function followWindows({ client, root }: XSession): Promise<(next: Awaited) => void> {
  const atom = (name: string) =>
    new Promise<number>((resolve) =>
      client.InternAtom(false, name, (_error, found) => resolve(found)),
    );
  const [title, utf8] = await Promise.all([atom('_NET_WM_NAME'), atom('UTF8_STRING')]);
  let awaited: Awaited | undefined;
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
      client.ChangeWindowAttributes(window, { backgroundPixel: awaited.color });
      cover(window, awaited);
      awaited = undefined;
      client.ChangeWindowAttributes(root, { eventMask: EVENTS.none });
      rename(window);
    });
  }

  /** The cover is ours: should this process end, the display removes it. */
  function cover(window: number, next: Awaited): void {
    if (next.isUncovered) return;
    const id = client.AllocID();
    const values = { backgroundPixel: next.color };
    client.CreateWindow(id, window, 0, 0, COVER_SIDE, COVER_SIDE, 0, 0, 0, 0, values);
    client.MapWindow(id);
    next.uncover = () => client.DestroyWindow(id);
  }

  function rename(window: number): void {
    read(window, title, (text) => {
      if (ADDRESS.test(text))
        client.ChangeProperty(0, window, title, utf8, 8, Buffer.from('Orvane'));
    });
  }

  function meet(window: number, width: number): void {
    if (width < SMALLEST) return;
    client.ChangeWindowAttributes(window, { eventMask: EVENTS.properties });
    recognise(window);
  }

  function meetAllIn(parent: number, depth: number): void {
    client.QueryTree(parent, (error, tree) => {
      for (const window of error ? [] : tree.children) {
        client.GetGeometry(window, (gone, place) => {
          if (!gone) meet(window, place.width);
          return true;
        });
        if (depth > 0) meetAllIn(window, depth - 1);
      }
      return true;
    });
  }

  client.on('event', ({ name, wid, atom: property, width = 0 }) => {
    if (name === 'CreateNotify') meet(wid, width);
    else if (name === 'PropertyNotify' && property === WM_CLASS) recognise(wid);
    else if (name === 'PropertyNotify' && property === title && ours.has(wid)) rename(wid);
  });

  return (next) => {
    awaited = next;
    client.ChangeWindowAttributes(root, { eventMask: EVENTS.newWindows });
    if (ours.size > 0) return;
    // On a busy machine the first one may be there before anybody watches.
    meetAllIn(root, FRAMES);
  };
}
