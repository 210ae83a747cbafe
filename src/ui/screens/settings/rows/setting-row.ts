import {
  Component,
  type ElementRef,
  computed,
  effect,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';

import { FieldErrorComponent } from '../../../kit/small/field-error';
import { SelectComponent } from '../../../kit/select/select';
import { type SettingChanges, settingProblem } from '../../../services/settings/setting-entry';
import { type SettingName, settingNamed } from '../../../services/settings/setting-table';
import { SettingsForm } from '../settings-form';

/**
 * A setting with its words and its control. What has a control of its own brings it as content; a
 * remark with the attribute "below" stands under the words.
 */
@Component({
  selector: 'qx-setting-row',
  imports: [FieldErrorComponent, SelectComponent],
  host: { '[attr.data-setting]': 'name()' },
  templateUrl: './setting-row.html',
  styleUrl: './setting-row.css',
})
export class SettingRowComponent {
  private readonly form = inject(SettingsForm);
  readonly name = input.required<SettingName>();
  /** The user has changed it. It is not saved yet. */
  readonly changed = output();

  protected readonly entry = computed(() => settingNamed(this.name()));
  protected readonly control = computed(() => this.entry().control);
  protected readonly id = computed(() => `setting-${this.name().replace('.', '-')}`);
  protected readonly settings = this.form.values;
  protected readonly problem = computed(() => {
    const settings = this.settings();
    return settings ? settingProblem(this.entry(), settings) : '';
  });

  private readonly box = viewChild<ElementRef<HTMLInputElement>>('box');

  constructor() {
    // A click ticks the box by itself. When the change is refused, it has to go back.
    effect(() => {
      const [box, control, settings] = [this.box(), this.control(), this.settings()];
      if (box && control?.kind === 'check' && settings) {
        box.nativeElement.checked = control.read(settings);
      }
    });
  }

  protected onCheck(on: boolean): void {
    const [control, settings] = [this.control(), this.settings()];
    if (control?.kind === 'check' && settings) this.change(control.write(on, settings));
  }

  protected onText(text: string | null): void {
    const [control, settings] = [this.control(), this.settings()];
    const takesText = control?.kind === 'text' || control?.kind === 'choice';
    if (takesText && settings && text !== null) this.change(control.write(text, settings));
  }

  /** Takes digits only: whatever else is typed does not appear. */
  protected onNumber(field: HTMLInputElement): void {
    const [control, settings] = [this.control(), this.settings()];
    field.value = field.value.replace(/\D/g, '').slice(0, 9);
    if (control?.kind !== 'number' || !settings) return;
    this.change(control.write(field.value ? Number(field.value) : NaN, settings));
  }

  private change(changes: SettingChanges): void {
    this.form.change(changes);
    this.changed.emit();
  }

  protected numberText(value: number): string {
    return Number.isNaN(value) ? '' : String(value);
  }
}
