/*
 * Edits the validation rules of one field. The rows are derived from the field, and every edit is
 * emitted as a change function for the owner to apply; edits to an existing rule find it by id.
 * Which types can be chosen, and what happens to the compared value when the type changes, comes
 * from the table behind RULE_TYPE_OPTIONS and changeRuleType.
 */
import { Component, computed, input } from '@angular/core';

import type { ValidationRule } from '#shared/forms/validation-rule';
import { plainText } from '#shared/workflow/json-value';

import { DatePickerComponent } from '../../../../kit/date/date-picker';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import type { Change } from '../../../../services/editing/record-editing';
import { FieldPartDirective, numberIn } from './field-part';
import { RULE_TYPE_OPTIONS, changeRuleType, ruleLabel, ruleValue } from './rule-types';

/** What the answer to a field has to fulfil. */
@Component({
  selector: 'qx-rule-rows',
  imports: [DatePickerComponent, IconButtonComponent, IconComponent, SelectComponent],
  templateUrl: './rule-rows.html',
  styleUrl: './rule-rows.css',
})
export class RuleRowsComponent extends FieldPartDirective {
  /** The fields that it can be compared with. Inside rows and groups there are none. */
  readonly references = input<readonly { readonly value: string; readonly label: string }[]>([]);

  /**
   * A field is not offered for comparison with itself.
   */
  protected readonly others = computed(() =>
    this.references().filter(({ value }) => value !== this.field().id),
  );
  /**
   * 'kind' is what the rule compares with. The value may be single or a list: wrapping and
   * flattening treats both alike, so ['a', 'b'] reads 'a, b'.
   */
  protected readonly rules = computed(() =>
    (this.field().validation ?? []).map((rule) => ({
      ...rule,
      kind: ruleValue(rule.type),
      text: [rule.value].flat().map(plainText).join(', '),
    })),
  );
  protected readonly numberIn = numberIn;

  /** A type that is no longer offered stays with the rules that have it. */
  protected typeOptions(type: ValidationRule['type']) {
    // Rules that compare with a field are offered only when there is another field to choose.
    const offered = RULE_TYPE_OPTIONS.filter(
      ({ value }) => ruleValue(value) !== 'field' || this.others().length > 0,
    );
    // A 'file-size' rule, for instance, is not among the offered types, so it is appended for this
    // one list and the select can still show it.
    return offered.some(({ value }) => value === type)
      ? offered
      : [...offered, { value: type, label: ruleLabel(type) }];
  }

  protected add(): void {
    // Made before the change is emitted, so the id does not depend on when the change is applied.
    const rule: ValidationRule = {
      id: `validation-${crypto.randomUUID()}`,
      type: 'required',
      enabled: true,
      message: '',
    };
    this.changed.emit((field) => {
      field.validation = [...(field.validation ?? []), rule];
    });
  }

  protected remove(id: string): void {
    this.changed.emit((field) => {
      field.validation = field.validation?.filter((rule) => rule.id !== id);
    });
  }

  protected setType(id: string, type: ValidationRule['type']): void {
    // A rule that comes to compare with a field starts with the first of the others, or with none
    // if there are none.
    this.change(id, (rule) => changeRuleType(rule, type, this.others()[0]?.value));
  }

  protected setRule(id: string, values: Partial<ValidationRule>): void {
    this.change(id, (rule) => void Object.assign(rule, values));
  }

  protected setList(id: string, text: string): void {
    // 'a, , b' becomes ['a', 'b'], and a blank text becomes an empty list, not undefined.
    const value = text
      .split(',')
      .map((part) => part.trim())
      .filter(Boolean);
    this.setRule(id, { value });
  }

  private change(id: string, change: Change<ValidationRule>): void {
    this.changed.emit(({ validation }) => {
      const rule = validation?.find((each) => each.id === id);
      // A rule that has been removed by the time the change is applied is passed over.
      if (rule) change(rule);
    });
  }
}
