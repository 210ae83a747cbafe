import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** The size and place that the window takes when the user makes it smaller. */
const PLACE = { left: 80, top: 40, right: 1520, bottom: 940, maximized: true };

/**
 * Lets the window that comes with the browser open maximised. The browser has a flag for that, but
 * it would count for all windows. So this writes into the place of the last time, which the browser
 * remembers for each address.
 */
export function openFirstWindowMaximised(dataFolder: string, address: string): void {
  const file = join(dataFolder, 'Default/Preferences');
  const { host, pathname } = new URL(address);
  const window = `${host}_${pathname}`;
  const preferences = readPreferences(file);
  if (preferences.browser?.app_window_placement?.[window]) return;
  const browser = preferences.browser ?? {};
  const places = { ...browser.app_window_placement, [window]: PLACE };
  const changed = { ...preferences, browser: { ...browser, app_window_placement: places } };
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(`${file}.new`, JSON.stringify(changed));
  renameSync(`${file}.new`, file);
}

interface Preferences {
  readonly browser?: { readonly app_window_placement?: Readonly<Record<string, unknown>> };
}

function readPreferences(file: string): Preferences {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return {}; // The first start.
  }
}
