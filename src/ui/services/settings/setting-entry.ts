import type { AppSettings, FieldValues } from '#shared/settings/app-settings';

/** New values of some settings. The governance policy is saved as a whole, by itself. */
export type SettingChanges = Partial<Omit<FieldValues, 'governancePolicy'>>;

/** How a value is read from the settings, and which change writes it. */
interface Value<Type> {
  read(settings: AppSettings): Type;
  write(value: Type, settings: AppSettings): SettingChanges;
}

export interface CheckControl extends Value<boolean> {
  readonly kind: 'check';
}

/** An empty field counts as NaN, which is never stored. */
export interface NumberControl extends Value<number> {
  readonly kind: 'number';
  readonly from: number;
  readonly to?: number;
}

export interface TextControl extends Value<string> {
  readonly kind: 'text';
  readonly placeholder?: string;
  /** A path, an address or a name that a machine reads. */
  readonly mono?: boolean;
}

export interface ChoiceControl extends Value<string> {
  readonly kind: 'choice';
  readonly options: readonly { readonly value: string; readonly label: string }[];
}

export type SettingControl = CheckControl | NumberControl | TextControl | ChoiceControl;

/** One thing that people can set, in their words. */
export interface SettingEntry {
  readonly label: string;
  /** One or two sentences: what changes with it. */
  readonly help?: string;
  /** Further words that people look for it by. */
  readonly words?: string;
  readonly at: SettingPlace;
  /** Missing for what has a control of its own. */
  readonly control?: SettingControl;
}

/** Where settings are, and how to get there. */
export const SETTING_PLACES = {
  general: { label: 'General', path: '/settings?tab=general' },
  accessibility: { label: 'Accessibility', path: '/settings?tab=accessibility' },
  workers: { label: 'Workers', path: '/settings?tab=workers' },
  security: { label: 'Security', path: '/settings?tab=security' },
  backups: { label: 'Backups', path: '/settings?tab=backups' },
  gitSteps: { label: 'Git steps', path: '/workflows?configure=git-steps' },
  agenticCoding: { label: 'Coding and builds', path: '/workflows?configure=agentic-coding' },
  agents: { label: 'Agents', path: '/agents' },
  account: { label: 'Account', path: '/account' },
} as const;

export type SettingPlace = keyof typeof SETTING_PLACES;

/** What is wrong with the value that a setting has, or an empty text. */
export function settingProblem({ control }: SettingEntry, settings: AppSettings): string {
  if (control?.kind !== 'number') return '';
  const { from, to = Infinity } = control;
  const value = control.read(settings);
  if (value >= from && value <= to) return '';
  return to === Infinity
    ? `Enter a number of ${from} or more.`
    : `Enter a number from ${from.toLocaleString('en')} to ${to.toLocaleString('en')}.`;
}
