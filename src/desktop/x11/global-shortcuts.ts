import type { GlobalShortcuts } from '../desktop';
import { openXSession, type XSession } from './x-session';

const MODIFIERS: Readonly<Record<string, number>> = {
  Shift: 1,
  Control: 4,
  CommandOrControl: 4,
  Alt: 8,
};

/** Caps Lock and Num Lock count as modifiers too, and must make no difference. */
const LOCKS = [0, 2, 16, 18];

const SYMBOLS: Readonly<Record<string, number>> = { Space: 0x20 };

/** Keys that reach the application whatever program the user works in. */
export function createGlobalShortcuts(): GlobalShortcuts {
  const held: { readonly key: number; readonly modifiers: number }[] = [];
  return {
    async register(keys, run) {
      const { client, root, keycodes } = await openXSession();
      const names = keys.split('+');
      const modifiers = names.reduce((sum, name) => sum + (MODIFIERS[name] ?? 0), 0);
      const key = await findKey({ client, root, keycodes }, SYMBOLS[names.at(-1) ?? '']);
      if (key === undefined) return false;

      const answers = LOCKS.map(
        (locks) =>
          new Promise<boolean>((resolve) =>
            client.GrabKey(root, 0, modifiers | locks, key, 1, 1, (error) => {
              resolve(!error);
              return true; // Another program holds the keys.
            }),
          ),
      );
      held.push(...LOCKS.map((locks) => ({ key, modifiers: modifiers | locks })));
      client.on('event', ({ name, keycode, buttons = 0 }) => {
        if (name === 'KeyPress' && keycode === key && (buttons & 13) === modifiers) run();
      });
      return (await Promise.all(answers)).every(Boolean);
    },
    unregisterAll() {
      if (held.length === 0) return;
      const keys = held.splice(0);
      void openXSession().then(({ client, root }) =>
        keys.forEach(({ key, modifiers }) => client.UngrabKey(root, key, modifiers)),
      );
    },
  };
}

/** The code by which this keyboard names the key that writes a symbol. */
function findKey(
  { client, keycodes: { first, last } }: XSession,
  symbol: number | undefined,
): Promise<number | undefined> {
  return new Promise((resolve) =>
    client.GetKeyboardMapping(first, last - first + 1, (error, keys) => {
      const position = error ? -1 : keys.findIndex(([plain]) => plain === symbol);
      resolve(position < 0 ? undefined : first + position);
    }),
  );
}
