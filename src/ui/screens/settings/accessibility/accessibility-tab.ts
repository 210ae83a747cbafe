/*
 * Lets the user edit the accessibility settings as one group. The rows write to a settings form
 * that is shared through injection, so this component holds no values of its own; it only picks
 * the rows, resets the group and saves it. The result of a save is reported through the status of
 * the page.
 */
import { Component, computed, inject } from '@angular/core';

import { DEFAULT_ACCESSIBILITY_PREFERENCES } from '#shared/accessibility';

import { IconComponent } from '../../../kit/icon/icon';
import { SETTING_NAMES, settingNamed } from '../../../services/settings/setting-table';
import { PageStatus } from '../page-status';
import { SettingRowComponent } from '../rows/setting-row';
import { SettingsForm } from '../settings-form';

/**
 * Each row gets nothing but the name of its setting. The save button turns primary while there are
 * changes but is never disabled, so it can also be pressed without any.
 */
@Component({
  selector: 'qx-accessibility-tab',
  imports: [IconComponent, SettingRowComponent],
  template: `
    <header class="head">
      <div>
        <h2>Accessibility</h2>
        <p>
          Adjust motion, contrast, focus visibility, control size, and screen-reader navigation.
        </p>
      </div>
      <div class="actions">
        <button type="button" class="qx-button" (click)="reset()">
          <qx-icon name="undo" [size]="14" />
          Reset defaults
        </button>
        <button
          type="button"
          class="qx-button"
          [class.qx-button-primary]="hasChanges()"
          (click)="save()"
        >
          Save Accessibility
        </button>
      </div>
    </header>
    <section class="group">
      <h3>Visual and interaction preferences</h3>
      <div class="qx-card rows">
        @for (name of names; track name) {
          <qx-setting-row [name]="name" />
        }
      </div>
    </section>
    <p class="qx-note">
      <qx-icon name="info" [size]="15" />
      <span>
        <strong>Designed toward WCAG 2.2 AA</strong><br />
        Automated checks support release confidence, but assisted-technology journeys and
        keyboard-only sign-off remain part of every release.
      </span>
    </p>
  `,
  styleUrl: '../settings-tab.css',
})
export class AccessibilityTabComponent {
  private readonly form = inject(SettingsForm);
  private readonly status = inject(PageStatus);

  /**
   * The rows come from the setting table: a setting whose place is 'accessibility' appears here
   * without a change to the template, in the order of SETTING_NAMES. The table is read once per
   * instance, as it is not a signal.
   */
  protected readonly names = SETTING_NAMES.filter(
    (name) => settingNamed(name).at === 'accessibility',
  );
  protected readonly hasChanges = computed(() => this.form.hasChanges('accessibility'));

  /** Like every change here, it counts once it is saved. */
  protected reset(): void {
    // Hands over the complete set of defaults and not single fields, so the group goes back as a
    // whole. It goes through the form like an edit, which leaves the save to the user.
    this.form.change({ accessibility: DEFAULT_ACCESSIBILITY_PREFERENCES });
  }

  protected save(): void {
    // The form gets the group's name, so this save is asked for accessibility alone. The promise
    // is given to the page status, which picks one of the two texts by its outcome; nothing here
    // waits for it.
    void this.status.follow(this.form.save('accessibility'), {
      done: 'Accessibility preferences saved and applied.',
      failed: 'Accessibility preferences could not be saved.',
    });
  }
}
