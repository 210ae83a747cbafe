import { Injectable, computed, inject, signal } from '@angular/core';

import type { AppSettings, FieldName } from '#shared/settings/app-settings';

import { AccessibilityService } from '../../services/accessibility';
import { LatestRequest } from '../../services/latest-request';
import {
  type SettingChanges,
  type SettingPlace,
  settingProblem,
} from '../../services/settings/setting-entry';
import { SETTING_NAMES, settingNamed } from '../../services/settings/setting-table';
import { SettingsStore } from '../../services/settings-store';
import { ThemeService } from '../../services/theme/theme';

/**
 * What the user has changed and not saved yet. Everything else shows as it is stored, so saving one
 * thing never writes another.
 */
@Injectable()
export class SettingsForm {
  private readonly store = inject(SettingsStore);
  private readonly themes = inject(ThemeService);
  private readonly accessibility = inject(AccessibilityService);
  private readonly changes = signal<SettingChanges>({});
  private readonly saves = new LatestRequest();

  /** The settings with the changes in them. Null until they have loaded. */
  readonly values = computed<AppSettings | null>(() => {
    const stored = this.store.settings();
    if (!stored) return null;
    // The look may have changed elsewhere in the window since the settings were read.
    const { theme, themeMode, font, fontSize } = this.themes;
    const look = {
      theme: theme(),
      themeMode: themeMode(),
      font: font(),
      fontSize: fontSize(),
    };
    return { ...stored, ...look, ...this.changes() };
  });

  /** Whether anything differs from what is stored. */
  readonly isChanged = computed(() => {
    const [changes, stored] = [this.changes(), this.store.settings()];
    return namesOf(changes).some(
      (name) => JSON.stringify(changes[name]) !== JSON.stringify(stored?.[name]),
    );
  });

  change(changes: SettingChanges): void {
    this.changes.update((all) => ({ ...all, ...changes }));
  }

  /** Goes back to what is stored. */
  forget(names: readonly FieldName[]): void {
    this.changes.update((all) => without(all, names));
  }

  changesAt(place: SettingPlace): SettingChanges {
    const others = namesOf(this.changes()).filter((name) => !isAt(place, name));
    return without(this.changes(), others);
  }

  hasChanges(place: SettingPlace): boolean {
    return namesOf(this.changesAt(place)).length > 0;
  }

  /** Stores what was changed in one place, and shows it in the window. */
  async save(place: SettingPlace): Promise<void> {
    const changes = this.changesAt(place);
    this.refuseProblems(changes);
    const isLatest = this.saves.begin();
    if (place === 'accessibility') await this.saveAccessibility(changes);
    else await this.store.update(changes);
    this.show(changes);
    // A later save has these changes too, and ends after this one.
    if (isLatest()) this.settle(changes);
  }

  private refuseProblems(changes: SettingChanges): void {
    const values = this.values();
    for (const name of SETTING_NAMES.filter((each) => each in changes)) {
      const entry = settingNamed(name);
      const problem = values && settingProblem(entry, values);
      if (problem) throw new Error(`${entry.label}: ${problem}`);
    }
  }

  private async saveAccessibility({ accessibility }: SettingChanges): Promise<void> {
    const preferences = accessibility ?? this.store.settings()?.accessibility;
    if (preferences) await this.accessibility.save(preferences);
    await this.store.load();
  }

  private show(changes: SettingChanges): void {
    const { theme, themeMode, font, fontSize } = changes;
    if (theme ?? themeMode) {
      this.themes.applyLocal(theme ?? this.themes.theme(), themeMode ?? this.themes.themeMode());
    }
    if (font ?? fontSize) {
      this.themes.applyFont(font ?? this.themes.font(), fontSize ?? this.themes.fontSize());
    }
  }

  /** What the user has changed again meanwhile is still to be saved. */
  private settle(saved: SettingChanges): void {
    const now = this.changes();
    this.forget(namesOf(saved).filter((name) => now[name] === saved[name]));
  }
}

const namesOf = (changes: SettingChanges) => Object.keys(changes) as (keyof SettingChanges)[];

function without(changes: SettingChanges, names: readonly FieldName[]): SettingChanges {
  const kept = Object.entries(changes).filter(([name]) => !names.some((other) => other === name));
  return Object.fromEntries(kept);
}

const isAt = (place: SettingPlace, field: FieldName) =>
  SETTING_NAMES.some(
    (name) => settingNamed(name).at === place && (name === field || name.startsWith(`${field}.`)),
  );
