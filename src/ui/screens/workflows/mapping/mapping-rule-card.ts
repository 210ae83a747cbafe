/*
 * Shows one mapping rule as a row of editable fields and leaves every change to its parent. The
 * rule comes in through an input, and each edit goes out as an event holding just the field that
 * was touched. Nothing is written to the rule here, so a new value shows up in `rule()` only once
 * the parent passes a changed rule back in.
 */
import { Component, computed, input, output } from '@angular/core';

import { MAPPING_TARGET_TYPES, type MappingRule } from '#shared/steps/data/mapping-rules';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SelectComponent } from '../../../kit/select/select';

const valueTypes = MAPPING_TARGET_TYPES.map((value) => ({ value, label: value }));

/** One target of a mapping, with all that it asks of its value. */
@Component({
  selector: 'li[qxMappingRule]',
  imports: [IconButtonComponent, SelectComponent],
  template: `
    <input
      #key
      class="key qx-input qx-mono"
      aria-label="Target key"
      placeholder="targetKey"
      spellcheck="false"
      [value]="rule().key"
      (input)="changed.emit({ key: key.value })"
    />
    <span class="arrow" aria-hidden="true">←</span>
    <input
      #value
      class="value qx-input qx-mono"
      aria-label="Value"
      placeholder="{{ '{{ input.params.source }}' }}"
      spellcheck="false"
      [value]="rule().value"
      (input)="changed.emit({ value: value.value })"
    />
    <div class="more">
      <qx-select
        ariaLabel="Type"
        [searchable]="false"
        [options]="valueTypes"
        [value]="rule().type"
        (valueChange)="$event && changed.emit({ type: $event })"
      />
      <label class="qx-choice">
        <input
          #required
          type="checkbox"
          [checked]="rule().required"
          (change)="changed.emit({ required: required.checked })"
        />
        Required
      </label>
      <input
        #standard
        class="qx-input qx-mono"
        aria-label="Default value"
        placeholder="Default value"
        spellcheck="false"
        [value]="defaultText()"
        (input)="changed.emit({ defaultValue: standard.value })"
      />
    </div>
    <button
      qxIconButton="trash"
      label="Remove mapping"
      class="remove"
      small
      (click)="removed.emit()"
    ></button>
  `,
  styleUrl: './mapping-rule-card.css',
})
export class MappingRuleCardComponent {
  readonly rule = input.required<MappingRule>({ alias: 'qxMappingRule' });
  /**
   * Holds one field per event, such as `{ required: true }`, so a receiver has to merge it over
   * the rule and must not put it in the rule's place.
   */
  readonly changed = output<Partial<MappingRule>>();
  readonly removed = output();

  protected readonly valueTypes = valueTypes;
  /** A stored default can be any value. */
  protected readonly defaultText = computed(() => {
    // Only an absent default becomes empty text: a stored null is shown as "null", and `{ a: 1 }`
    // as `{"a":1}`. An edit emits the text of the field, so a default that was not a string
    // becomes one when it is typed over.
    const { defaultValue = '' } = this.rule();
    return typeof defaultValue === 'string' ? defaultValue : JSON.stringify(defaultValue);
  });
}
