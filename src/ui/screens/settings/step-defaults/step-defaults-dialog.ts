/*
 * A dialog that edits the settings of one place, named in the data it is opened with. It provides
 * its own SettingsForm, so its changes are apart from those of the settings page and are gone when
 * it closes without saving. On opening it loads the store; the form's values then become non-null
 * and the rows replace the loading state. Saving goes through the form, then closes the dialog.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, ElementRef, Injector, afterNextRender, inject, signal } from '@angular/core';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { PageStateComponent } from '../../../kit/page/page-state';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { failureText } from '../../../services/failure-text';
import { SETTING_NAMES, settingNamed } from '../../../services/settings/setting-table';
import { SettingsStore } from '../../../services/settings-store';
import { ToastService } from '../../../services/toast';
import { revealSetting } from '../reveal-setting';
import { SettingRowComponent } from '../rows/setting-row';
import { SettingsForm } from '../settings-form';
import type { StepDefaults } from './step-defaults';

/** What steps take where they say nothing else. */
@Component({
  selector: 'qx-step-defaults-dialog',
  imports: [FieldErrorComponent, IconButtonComponent, PageStateComponent, SettingRowComponent],
  providers: [SettingsForm],
  host: { class: 'qx-dialog' },
  template: `
    <header class="qx-dialog-header">
      <div>
        <h2>{{ data.title }}</h2>
        <p>For every workflow, where a step says nothing else</p>
      </div>
      <button qxIconButton="x" label="Close" (click)="dialog.close()"></button>
    </header>
    <div class="qx-dialog-body">
      @if (form.values()) {
        @for (name of names; track name) {
          <qx-setting-row [name]="name" />
        }
      } @else {
        <qx-page-state
          [kind]="error() ? 'error' : 'loading'"
          [title]="error() ? 'The settings could not be read' : 'Reading the settings'"
          [message]="error()"
          [actionLabel]="error() && 'Try again'"
          (action)="load()"
        />
      }
    </div>
    <footer class="qx-dialog-footer">
      <qx-field-error [message]="form.values() ? error() : ''" />
      <button type="button" class="qx-button qx-button-ghost" (click)="dialog.close()">
        Cancel
      </button>
      <button
        type="button"
        class="qx-button qx-button-primary"
        [attr.aria-disabled]="saving() || !form.values()"
        (click)="save()"
      >
        {{ saving() ? 'Saving…' : 'Save' }}
      </button>
    </footer>
  `,
  styles: `
    qx-setting-row {
      padding-inline: 0;
    }

    qx-field-error {
      margin-inline-end: auto;
    }
  `,
})
export class StepDefaultsDialogComponent {
  protected readonly data = inject<StepDefaults>(DIALOG_DATA);
  protected readonly dialog = inject(DialogRef);
  protected readonly form = inject(SettingsForm);
  private readonly store = inject(SettingsStore);
  private readonly toasts = inject(ToastService);
  private readonly injector = inject(Injector);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  /**
   * Reads `data` while the fields are set up, so it has to stay below it.
   */
  protected readonly names = SETTING_NAMES.filter(
    (name) => settingNamed(name).at === this.data.place,
  );
  protected readonly saving = signal(false);
  /**
   * Used for loading and for saving: without values it fills the page state, with them it stands
   * beside the buttons.
   */
  protected readonly error = signal('');

  /**
   * `load` catches the failure of the store, so the step after it runs either way. The focus goes
   * to the setting asked for, or else to the first row. By then construction is over, hence the
   * injector.
   */
  constructor() {
    void this.load().then(() =>
      afterNextRender(() => revealSetting(this.host, this.data.setting ?? this.names[0] ?? ''), {
        injector: this.injector,
      }),
    );
  }

  protected async load(): Promise<void> {
    this.error.set('');
    try {
      await this.store.load();
    } catch (error) {
      this.error.set(failureText(error, 'Could not load desktop settings.'));
    }
  }

  /**
   * The button is only marked with aria-disabled and still takes clicks, so the first line turns
   * away a second save and one before the settings are there.
   */
  protected async save(): Promise<void> {
    if (this.saving() || !this.form.values()) return;
    this.saving.set(true);
    this.error.set('');
    try {
      // Rejects for a value that is not allowed as well as for a failed write. Both skip the toast
      // and the closing, so the dialog stays open with the changes still in the form.
      await this.form.save(this.data.place);
      this.toasts.success(`${this.data.title}: saved`, 'New runs use it from now on.');
      this.dialog.close();
    } catch (error) {
      this.error.set(failureText(error, 'Could not save desktop settings.'));
    } finally {
      // Runs after a failure too, or the button would stay blocked and no second try could be
      // made.
      this.saving.set(false);
    }
  }
}
