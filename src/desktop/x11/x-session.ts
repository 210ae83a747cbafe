import type { XClient, XDisplay } from 'x11';

export interface XSession {
  readonly client: XClient;
  readonly root: number;
  readonly keycodes: { readonly first: number; readonly last: number };
}

let session: Promise<XSession> | undefined;

/** Whether the windows of this session are drawn by X11 itself, and not by a server within Wayland. */
export const isXSession = (): boolean =>
  process.platform === 'linux' && !!process.env['DISPLAY'] && !process.env['WAYLAND_DISPLAY'];

/** One connection to the display for everything that only X11 can do. */
export function openXSession(): Promise<XSession> {
  return (session ??= open());
}

async function open(): Promise<XSession> {
  const { default: x11 } = await import('x11');
  const display = await new Promise<XDisplay>((resolve, reject) => {
    const client = x11.createClient({ shm: false, disableBigRequests: true }, (error, opened) =>
      error ? reject(error) : resolve(opened),
    );
    // A window that has gone meanwhile is no reason to fail.
    client.on('error', () => {});
  });
  const root = display.screen[0]?.root;
  if (root === undefined) throw new Error('The display has no screen.');
  return {
    client: display.client,
    root,
    keycodes: { first: display.min_keycode, last: display.max_keycode },
  };
}
