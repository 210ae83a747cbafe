/*
 * Edits a copy of one field in a dialog and closes with the finished field, or with undefined on
 * cancel. The `field` signal holds the copy; label, key, type and the other settings each replace
 * it with a new object, and the tabs are derived from it. `save` settles the key and checks the
 * name first, and then lets `finishedField` strip what the type has no use for. Putting the result
 * into the form is left to the caller.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';
import { produce } from 'immer';

import type { AppFieldType } from '#shared/forms/field-types';
import { isChoice, isContainer } from '#shared/forms/field-types';
import type { AppFormField } from '#shared/records/app';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { TabDirective, TabsDirective } from '../../../../kit/tabs/tabs';
import type { Change } from '../../../../services/editing/record-editing';
import { DefaultValueComponent } from '../fields/default-value';
import { NEW_LIST, changeFieldType, completeField } from '../fields/field-edits';
import { numberIn } from '../fields/field-part';
import { FIELD_TYPE_OPTIONS, memberTypeOptions, WIDTH_OPTIONS } from '../fields/field-types';
import { OptionRowsComponent } from '../fields/option-rows';
import { RowLimitsComponent } from '../fields/row-limits';
import { RuleRowsComponent } from '../fields/rule-rows';
import { KINDS_OF_TYPES } from '../fields/type-kinds';
import { finishedField, keyFor, nameMistake } from './finished-field';
import type { FieldDialogData } from './open-field-dialog';

type Tab = 'general' | 'options' | 'structure' | 'defaults' | 'validation';

/**
 * Adds or changes one field, at the top of a form or inside another field. It works on a copy, and
 * closes with that, or with nothing.
 */
@Component({
  selector: 'qx-child-field-dialog',
  imports: [
    DefaultValueComponent,
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    OptionRowsComponent,
    RowLimitsComponent,
    RuleRowsComponent,
    SelectComponent,
    TabDirective,
    TabsDirective,
  ],
  host: { class: 'qx-dialog' },
  templateUrl: './field-dialog.html',
  styleUrl: './field-dialog.css',
})
export class ChildFieldDialogComponent {
  protected readonly data = inject<FieldDialogData>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<AppFormField>>(DialogRef);

  protected readonly isTopLevel = !this.data.parentField;
  /**
   * Defaults stand before the field's own values, so they fill gaps without overriding anything.
   * The two list flags also land on a field that is no list, and `finishedField` takes them off
   * again. `newField` reads `data`, which therefore has to be declared above.
   */
  protected readonly field = signal<AppFormField>(
    this.data.field ? { width: 'full', ...NEW_LIST, ...this.data.field } : this.newField(),
  );
  protected readonly activeTab = signal<Tab>('general');
  protected readonly errorMessage = signal('');
  /**
   * An existing field starts with true, so a new label leaves its key alone. The key of a new
   * field follows the label until someone types a key.
   */
  private keyManuallyEdited = !this.data.isNew;

  protected readonly typeOptions = this.isTopLevel
    ? FIELD_TYPE_OPTIONS
    : memberTypeOptions(this.data.field?.type);
  protected readonly widthOptions = WIDTH_OPTIONS;
  protected readonly sectionOptions = partOptions('Default (No section)', this.data.sections);
  protected readonly pageOptions = partOptions('Default (Page 1)', this.data.pages);
  protected readonly kinds = KINDS_OF_TYPES;
  protected readonly numberIn = numberIn;

  protected readonly tabs = computed(() => {
    const { type, optionSource, validation = [] } = this.field();
    // Options are written by hand only when a choice has no source or a static one; with another
    // source the tab has nothing to offer.
    const writesOptions = isChoice(type) && (!optionSource || optionSource.type === 'static');
    const tabs: (readonly [Tab, string, boolean])[] = [
      ['general', 'General', true],
      ['options', 'Options', writesOptions],
      ['structure', 'Rows', this.isTopLevel && isContainer(type)],
      ['defaults', 'Default value', !isContainer(type)],
      ['validation', `Validations (${validation.length})`, true],
    ];
    return tabs.filter(([, , isShown]) => isShown).map(([id, label]) => ({ id, label }));
  });
  /** The type may have lost the tab that was open. */
  protected readonly tab = computed(
    () => this.tabs().find(({ id }) => id === this.activeTab())?.id ?? 'general',
  );

  protected apply(change: Change<AppFormField>): void {
    // The change may mutate the draft freely, as Immer makes a new object of it and the signal
    // notices. `void` matters: a value returned to `produce` would count as the new state.
    this.field.update((field) => produce(field, (draft) => void change(draft)));
  }

  protected set(values: Partial<AppFormField>): void {
    this.field.update((field) => ({ ...field, ...values }));
  }

  /**
   * While the key still follows, a blank label also empties the key, since `keyFor` makes none
   * without a label.
   */
  protected onLabelChange(label: string): void {
    this.set({ label });
    if (!this.keyManuallyEdited) this.set({ key: keyFor(label, this.data.existingKeys ?? []) });
  }

  /**
   * Clearing the key counts as an edit too: it stays empty while the label changes, until `save`
   * makes one from the label.
   */
  protected onKeyChange(key: string): void {
    this.keyManuallyEdited = true;
    this.set({ key });
  }

  protected onTypeChange(type: AppFieldType): void {
    this.apply((field) => changeFieldType(field, type));
  }

  protected cancel(): void {
    this.dialog.close();
  }

  protected save(): void {
    const { existingKeys = [] } = this.data;
    const { label, key } = this.field();
    // A blank key is made from the label here, before the check. If the label is blank as well the
    // key stays empty, and `nameMistake` reports the label first.
    const field = { ...this.field(), key: key.trim() || keyFor(label, existingKeys) };
    const mistake = nameMistake(field, existingKeys);
    // An empty text clears the message of an earlier attempt. With a mistake the dialog stays open
    // and goes to the general tab.
    this.errorMessage.set(mistake);
    if (mistake) this.activeTab.set('general');
    else this.dialog.close(finishedField(field, this.isTopLevel));
  }

  private newField(): AppFormField {
    const { parentField, initialType = 'text', existingKeys = [] } = this.data;
    // Three keys around it give "Field 4", or "Column 4" inside a parent. The label may repeat one
    // that exists after a removal, but `keyFor` still finds a key that is free.
    const label = `${parentField ? 'Column' : 'Field'} ${existingKeys.length + 1}`;
    const field: AppFormField = {
      id: (parentField ? 'item-' : '') + crypto.randomUUID(),
      key: keyFor(label, existingKeys),
      label,
      type: initialType,
      required: false,
      width: parentField ? 'half' : 'full',
      validation: [],
    };
    // Works on the plain object before the signal holds it, so that a new choice opens with sample
    // options and a new container with a first member.
    completeField(field);
    return field;
  }
}

/**
 * Null stands for no section or page, and a part without a title shows its id. The constant may
 * stand below the class because the field initialisers that call it run when a dialog is created,
 * after the module has loaded.
 */
const partOptions = (none: string, parts: FieldDialogData['sections'] = []) => [
  { value: null, label: none },
  ...parts.map(({ id, title }) => ({ value: id, label: title || id })),
];
