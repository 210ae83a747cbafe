import type { SettingPlace } from '../../../services/settings/setting-entry';

/** Settings that many workflows share, in a dialog of their own. */
export interface StepDefaults {
  readonly title: string;
  readonly place: SettingPlace;
  /** The one to show first. */
  readonly setting?: string | undefined;
}
