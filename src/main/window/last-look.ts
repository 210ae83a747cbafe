import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { replaceFileSync } from '#node/files/replace-file';
import { DEFAULT_APPEARANCE, THEME_MODES, VALID_THEME_NAMES } from '#shared/appearance';
import { oneOf } from '#shared/one-of';

import { getAppPaths } from '../core/paths';

type Look = Pick<typeof DEFAULT_APPEARANCE, 'theme' | 'themeMode'>;

/** A file and not a setting: the first window opens before any database. */
const file = (): string => join(getAppPaths().config, 'last-look.json');

/** The theme and mode in which Orvane was last seen. */
export function readLastLook(): { [Name in keyof Look]: string } {
  let stored: Partial<Record<keyof Look, unknown>> = {};
  try {
    stored = Object(JSON.parse(readFileSync(file(), 'utf8')));
  } catch {
    // The first start, or a broken file: the standard look does no harm.
  }
  return {
    theme: oneOf(stored.theme, VALID_THEME_NAMES, DEFAULT_APPEARANCE.theme),
    themeMode: oneOf(stored.themeMode, THEME_MODES, DEFAULT_APPEARANCE.themeMode),
  };
}

export function rememberLook({ theme, themeMode }: { theme: string; themeMode: string }): void {
  replaceFileSync(file(), JSON.stringify({ theme, themeMode }), { mode: 0o600 });
}
