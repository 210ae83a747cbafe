import { SETTING_PLACES } from '../../services/settings/setting-entry';
import { SETTING_NAMES, settingNamed } from '../../services/settings/setting-table';
import type { CommandCenterEntry } from '../navigation/command-entry';

/** Every setting. Its address opens the page that has it, with the setting in view. */
export const SETTING_ENTRIES: readonly CommandCenterEntry[] = SETTING_NAMES.map((name) => {
  const { label, at, words = '', help = '' } = settingNamed(name);
  const place = SETTING_PLACES[at];
  return {
    id: `setting:${name}`,
    kind: 'setting',
    icon: 'sliders',
    label,
    description: place.path.startsWith('/settings') ? `Settings - ${place.label}` : place.label,
    path: `${place.path}${place.path.includes('?') ? '&' : '?'}setting=${name}`,
    keywords: `${words} ${help}`,
  };
});
