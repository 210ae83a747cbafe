import { NgComponentOutlet } from '@angular/common';
import { Component, ElementRef, booleanAttribute, computed, inject, input } from '@angular/core';

import type { APP_FIELD_WIDTHS } from '#shared/forms/field';
import { valueOfKey } from '#shared/forms/form-values';

import { IconComponent } from '../icon/icon';
import { FieldErrorComponent } from '../small/field-error';
import { type FieldControl, FieldControls } from './field-control';
import { FIELD_LOOKS } from './field-look';
import type { FieldSettings } from './field-settings';
import { FormSession } from './form-session';
import { ResultMicroWidgetComponent } from './widget/micro-widget';

/** How much of its row a field takes. */
const SHARES: Readonly<Record<(typeof APP_FIELD_WIDTHS)[number], number>> = {
  full: 1,
  'three-quarters': 0.75,
  'two-thirds': 0.6666,
  half: 0.5,
  third: 0.3333,
  quarter: 0.25,
  fifth: 0.2,
};

/** A field with its label, its help and its errors: one of the form, or a member of another field. */
@Component({
  selector: 'qx-form-field',
  imports: [FieldErrorComponent, IconComponent, NgComponentOutlet, ResultMicroWidgetComponent],
  host: {
    '[attr.data-field-id]': 'owner() ? null : field().id',
    '[attr.data-validation-path]': 'owner() ? control().path : null',
    '[class.nested-field-invalid]': 'owner() && control().errors().length > 0',
    '[class.bare]': 'bare()',
    '[class.is-box]': "field().type === 'checkbox' && !bare() && share() < 1",
    '[class.label-left]': 'isLabelLeft()',
    '[style.--share]': 'share()',
  },
  templateUrl: './form-field.html',
  styleUrl: './form-field.css',
})
export class FormFieldComponent {
  private readonly controls = inject(FieldControls);
  protected readonly session = inject(FormSession);
  private readonly looks = inject(FIELD_LOOKS);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  readonly field = input.required<FieldSettings>();
  /** The field that this one is a member of, and the row in it. */
  readonly owner = input<FieldControl>();
  readonly row = input<number>();
  /** Its name stands elsewhere already, such as above its column. */
  readonly bare = input(false, { transform: booleanAttribute });

  protected readonly control = computed(() => {
    const owner = this.owner();
    return owner
      ? this.controls.inside(owner, this.field(), this.row())
      : this.controls.of(this.field());
  });
  protected readonly look = computed(() =>
    this.owner() ? this.looks.member(this.field().type) : this.looks.field(this.field().type),
  );
  protected readonly inputs = computed(() => ({ control: this.control() }));
  protected readonly share = computed(() => SHARES[this.field().width ?? 'full'] ?? 1);
  protected readonly isLabelLeft = computed(
    () => !this.owner() && this.session.layout()?.labelPlacement === 'left',
  );
  protected readonly hint = computed(() =>
    this.owner() ? '' : this.session.choiceHint(this.field()),
  );
  protected readonly widget = computed(() =>
    this.owner() ? undefined : this.field().widgetConfig,
  );
  protected readonly shownValue = computed(() =>
    valueOfKey(this.session.shownValues(), this.field().key),
  );

  /** A label leads to its control, also where that is no native field. */
  protected focusControl(): void {
    if (document.getElementById(this.control().id)) return;
    this.element.querySelector<HTMLElement>('.control :is(button, input, textarea)')?.focus();
  }
}
