import { getThemeBackgroundColor, type ThemeMode } from '#shared/appearance';

import { desktop } from '../../desktop/desktop';
import { getSettings } from '../settings/settings';

/** Gives the title bars of all windows the colour of the theme in this mode. */
export function applyTitleBarChrome(mode: ThemeMode): void {
  const color = getThemeBackgroundColor(getSettings().theme, mode);
  for (const window of desktop().windows.all()) {
    try {
      window.setTitleBarColor(color);
    } catch {
      // Some windows have no title bar of their own; the others still change.
    }
  }
}
