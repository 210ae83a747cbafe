import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** Turns off what a browser offers on its own account, over the pages of the application. */
const SETTINGS = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  credentials_enable_service: false,
  translate: { enabled: false },
};

/** Where the first window goes when the user makes it smaller than the display. */
const PLACE = { left: 80, top: 40, right: 1520, bottom: 940, maximized: true };

/**
 * Prepares the folder of a browser that has never run. The window that comes with it opens
 * maximised: there is a flag for that too, but it would count for all windows, so this writes into
 * the places that the browser remembers for each address.
 */
export function prepareProfile(dataFolder: string, firstAddress: string): void {
  const file = join(dataFolder, 'Default/Preferences');
  const { host, pathname } = new URL(firstAddress);
  const places = { [`${host}_${pathname}`]: PLACE };
  const preferences = {
    ...SETTINGS,
    browser: { app_window_placement: places, enable_spellchecking: false },
  };
  if (existsSync(file)) return;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(preferences));
}
