/*
 * Edits the settings of one field in place, without a copy or a save step. Values are read from
 * the `field` input, and changes go as mutations to the open app under the field's id, so the card
 * shows them once its parent passes the changed field in. The key takes a separate route, by
 * renaming. The form builder supplies the other fields and the calculations that sources and
 * tokens can point to.
 */
import { Component, computed, inject, input } from '@angular/core';

import type { AppFieldType } from '#shared/forms/field-types';
import { fieldTypeFacts, isChoice, isContainer } from '#shared/forms/field-types';
import type { AppFormField } from '#shared/records/app';

import { SelectComponent } from '../../../../kit/select/select';
import type { Change } from '../../../../services/editing/record-editing';
import { CatalogSettingsComponent } from '../areas/catalog/catalog-settings';
import { AppOpening } from '../app-opening';
import { FormBuilder } from '../form-builder';
import { OpenApp } from '../open-app';
import { DefaultValueComponent } from './default-value';
import { changeFieldType } from './field-edits';
import { FIELD_TYPE_OPTIONS, WIDTH_OPTIONS } from './field-types';
import { MemberRowsComponent } from './member-rows';
import { OptionRowsComponent } from './option-rows';
import { RowLimitsComponent } from './row-limits';
import { RuleRowsComponent } from './rule-rows';

/**
 * Taken from the record type, so the lists below can't offer a source that a stored field couldn't
 * hold.
 */
type DefaultSource = NonNullable<AppFormField['defaultSource']>['type'];
type OptionSource = NonNullable<AppFormField['optionSource']>['type'];

const DEFAULT_SOURCES: readonly { readonly value: DefaultSource; readonly label: string }[] = [
  { value: 'static', label: 'Static value' },
  { value: 'today', label: "Today's date (always current)" },
  { value: 'field', label: 'Copy another field' },
  { value: 'context', label: 'Runtime / application data' },
  { value: 'calculation', label: 'Calculation' },
];
const OPTION_SOURCES: readonly { readonly value: OptionSource; readonly label: string }[] = [
  { value: 'static', label: 'Static options' },
  { value: 'field', label: 'Another field' },
  { value: 'context', label: 'Runtime / application data' },
];
/** Looked up while the form runs. Only forms that have it already can keep it. */
const LOOKED_UP = { value: 'runtime' as const, label: 'Looked up for another field' };

/** All settings of a field at the top of the form. Each change shows in the preview at once. */
@Component({
  selector: 'qx-field-card',
  imports: [
    CatalogSettingsComponent,
    DefaultValueComponent,
    MemberRowsComponent,
    OptionRowsComponent,
    RowLimitsComponent,
    RuleRowsComponent,
    SelectComponent,
  ],
  templateUrl: './field-card.html',
  styleUrl: './field-card.css',
})
export class FieldCardComponent {
  private readonly open = inject(OpenApp);
  private readonly opening = inject(AppOpening, { optional: true });
  protected readonly builder = inject(FormBuilder);

  readonly field = input.required<AppFormField>();

  protected readonly typeOptions = FIELD_TYPE_OPTIONS;
  protected readonly widthOptions = WIDTH_OPTIONS;
  protected readonly defaultSources = DEFAULT_SOURCES;
  /**
   * The extra entry shows only while the field has that source, so it leaves the list as soon as
   * another one is chosen.
   */
  protected readonly optionSources = computed(() =>
    this.optionSource() === 'runtime' ? [...OPTION_SOURCES, LOOKED_UP] : OPTION_SOURCES,
  );

  /**
   * No source at all reads as 'static', which is also how `setDefaultSourceType` stores that
   * choice.
   */
  protected readonly defaultSource = computed(() => this.field().defaultSource?.type ?? 'static');
  protected readonly optionSource = computed(() => this.field().optionSource?.type ?? 'static');
  protected readonly isDisplay = computed(
    () => fieldTypeFacts(this.field().type).family === 'display',
  );
  protected readonly showsAnswers = computed(() =>
    ['paragraph', 'notice', 'heading'].includes(this.field().type),
  );
  protected readonly isChoice = computed(() => isChoice(this.field().type));
  protected readonly isContainer = computed(() => isContainer(this.field().type));
  /** A field copies no value of itself. */
  protected readonly otherFields = computed(() =>
    this.builder.fieldReferenceOptions().filter(({ value }) => value !== this.field().id),
  );
  /**
   * The value of a token is the id of its field; `insertPipingToken` looks up the key when one is
   * picked.
   */
  protected readonly pipingTokens = computed(() =>
    this.otherFields().map(({ value, label }) => ({ value, label: `Insert ${label}` })),
  );

  /** No stored app has the field, so nothing relies on the values of its options. */
  protected isNew(): boolean {
    // Without an `AppOpening` or a stored app the chain ends in undefined, which counts as new.
    // The comparison goes by id, so a renamed field is still an old one.
    return !this.opening?.stored?.fields.some(({ id }) => id === this.field().id);
  }

  protected apply(change: Change<AppFormField>): void {
    this.open.editField(this.field().id, change);
  }

  /**
   * Merges one level deep: an object given here replaces the former one whole. The two sources
   * have setters of their own that keep their other values.
   */
  protected set(values: Partial<AppFormField>): void {
    this.apply((field) => void Object.assign(field, values));
  }

  protected setKey(key: string): void {
    // Goes by `renameField` instead of `set`, because a key may also stand in the texts of other
    // fields, as in {{ city }}, and a change to this field alone wouldn't reach those.
    this.open.renameField(this.field().id, key.trim());
  }

  protected setType(type: AppFieldType): void {
    this.apply((field) => changeFieldType(field, type));
  }

  /** The answer to the field stands in the text wherever the token is. */
  protected insertPipingToken(fieldId: string): void {
    // Nothing is inserted when the field is gone or has no key. With the key "city", the help text
    // "Near" becomes "Near {{ city }}"; without a help text, the trim removes the leading space.
    const key = this.builder.fields().find(({ id }) => id === fieldId)?.key;
    if (!key) return;
    this.apply((field) => {
      field.helpText = `${field.helpText ?? ''} {{ ${key} }}`.trim();
    });
  }

  protected setDefaultSourceType(type: DefaultSource): void {
    // The first candidate is chosen at once. If there is none, the property is left out, and the
    // source is just { type: 'field' } until the user picks something.
    const source = this.otherFields()[0]?.value;
    const calculationId = this.builder.calculationOptions()[0]?.value;
    this.apply((field) => {
      // Static is stored as no source. The other branches build a new object, so settings of the
      // former type don't linger.
      if (type === 'static') delete field.defaultSource;
      else if (type === 'field') field.defaultSource = { type, ...(source && { source }) };
      else if (type === 'calculation') {
        field.defaultSource = { type, ...(calculationId && { calculationId }) };
      } else field.defaultSource = { type };
    });
  }

  protected setDefaultSource(values: Partial<NonNullable<AppFormField['defaultSource']>>): void {
    // With a static default there is no source to change, and the call does nothing.
    this.apply(({ defaultSource }) => {
      if (defaultSource) Object.assign(defaultSource, values);
    });
  }

  /** The options that are written here stay, for the way back. */
  protected setOptionSourceType(type: OptionSource): void {
    // A source by field begins with the first other field, and the rest begin with an empty
    // source, as an id from the former type would mean nothing there.
    const source = type === 'field' ? (this.otherFields()[0]?.value ?? '') : '';
    this.apply((field) => {
      // The flag survives a change of type and is true when there was no source before. Unlike the
      // default source, a static option source is stored as an object.
      const { clearWhenSourceChanges = true } = field.optionSource ?? {};
      field.optionSource = { type, source, clearWhenSourceChanges };
    });
  }

  protected setOptionSource(values: Partial<NonNullable<AppFormField['optionSource']>>): void {
    this.apply((field) => {
      // Later spreads win: fallbacks, then what is stored, then the new values. Setting the flag
      // alone on a field without a source thus still gives a complete static one.
      field.optionSource = { type: 'static', source: '', ...field.optionSource, ...values };
    });
  }
}
