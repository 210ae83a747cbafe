/*
 * Holds the tabs of the settings page in one table, from which the type of a tab id follows, and
 * turns the name in an address into a tab or a new address.
 */
import type { IconName } from '../../kit/icon/icons';

export const SETTINGS_TABS = [
  { id: 'general', label: 'General', icon: 'settings' },
  { id: 'accessibility', label: 'Accessibility', icon: 'eye' },
  { id: 'workers', label: 'Workers', icon: 'monitor' },
  { id: 'security', label: 'Security', icon: 'check' },
  { id: 'backups', label: 'Backups', icon: 'download' },
] as const satisfies readonly { id: string; label: string; icon: IconName }[];

export type SettingsTab = (typeof SETTINGS_TABS)[number]['id'];

/**
 * The match is exact: 'backups' gives that tab, while 'Backups' or undefined gives 'general'.
 */
export const tabNamed = (name: string | undefined): SettingsTab =>
  SETTINGS_TABS.find(({ id }) => id === name)?.id ?? 'general';

/** What other screens have taken over. */
export const MOVED_TABS: Readonly<Partial<Record<string, string>>> = {
  notifications: '/workflows/notification-channels',
  git: '/workflows?configure=git-steps',
  toolchains: '/workflows?configure=agentic-coding',
};
