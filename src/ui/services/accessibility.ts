import { Service, inject, signal } from '@angular/core';

import {
  type AccessibilityPreferences,
  DEFAULT_ACCESSIBILITY_PREFERENCES,
  normalizeAccessibilityPreferences,
} from '#shared/accessibility';
import { IPC } from '#shared/channels';

import { IpcClient } from './ipc-client';

/** The classes on the page's body that carry the preferences into the stylesheet. */
const bodyClasses: Record<string, (preferences: AccessibilityPreferences) => boolean> = {
  'qx-a11y-reduce-motion': ({ motion }) => motion === 'reduce',
  'qx-a11y-high-contrast': ({ contrast }) => contrast === 'high',
  'qx-a11y-enhanced-focus': ({ enhancedFocus }) => enhancedFocus,
  'qx-a11y-large-targets': ({ largeTargets }) => largeTargets,
};

/** The user's accessibility preferences, in this window. */
@Service()
export class AccessibilityService {
  private readonly ipc = inject(IpcClient);
  private readonly applied = signal(DEFAULT_ACCESSIBILITY_PREFERENCES);

  readonly preferences = this.applied.asReadonly();

  /** Applies what is stored, or else the defaults. Never fails. */
  async init(): Promise<void> {
    const settings = await this.ipc.invoke(IPC.settings.get).catch(() => undefined);
    this.apply(settings?.accessibility);
  }

  /** Shows the preferences at once. When they cannot be stored, it goes back to the stored ones. */
  async save(preferences: AccessibilityPreferences): Promise<void> {
    const accessibility = this.apply(preferences);
    try {
      await this.ipc.invoke(IPC.settings.update, { accessibility });
    } catch (error) {
      await this.init();
      throw error;
    }
  }

  /** Answers the complete preferences that now apply. */
  apply(preferences: unknown): AccessibilityPreferences {
    const complete = normalizeAccessibilityPreferences(preferences);
    this.applied.set(complete);
    for (const [name, applies] of Object.entries(bodyClasses)) {
      document.body.classList.toggle(name, applies(complete));
    }
    return complete;
  }
}
