/*
 * Lets the user enter a default value through a component of the form runtime instead of an input
 * made for the editor. The field type decides between a note, for files and containers, and a
 * component that is rendered dynamically. `control` plays the part of the running form for that
 * component: it passes the stored default in and writes a new value back through the inherited
 * `set`.
 */
import { NgComponentOutlet } from '@angular/common';
import { Component, computed, signal } from '@angular/core';

import { fieldTypeFacts } from '#shared/forms/field-types';
import { isEmptyValue } from '#shared/forms/form-values';

import type { FieldControl } from '../../../../kit/form-runtime/field-control';
import { fieldLooks } from '../../../../kit/form-runtime/fields/field-components';
import { labelled } from '../../../../kit/form-runtime/values/choices';
import { FieldPartDirective } from './field-part';

/**
 * Shared by the instances on a page, so that their element ids differ: the first is
 * "default-value-1" and its label "default-value-1-label".
 */
let controls = 0;

/** What a field holds when its form opens, entered with the control that people will have. */
@Component({
  selector: 'qx-default-value',
  imports: [NgComponentOutlet],
  template: `
    @if (note()) {
      <p class="qx-hint">{{ note() }}</p>
    } @else {
      <label class="qx-label" [id]="control().labelId" [for]="control().id">Default value</label>
      <ng-container [ngComponentOutlet]="component()" [ngComponentOutletInputs]="inputs()" />
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: 0.375rem;
      align-content: start;
      min-width: 0;
    }
  `,
})
export class DefaultValueComponent extends FieldPartDirective {
  private readonly id = `default-value-${++controls}`;

  private readonly value = computed(() => this.field().defaultValue);
  private readonly choices = computed(() => labelled(this.field().options ?? [], this.field()));
  /**
   * Constant signals for the control's flags: a default may be left out even where the field
   * itself is required, and it shows no errors.
   */
  private readonly no = signal(false).asReadonly();
  private readonly noErrors = signal([]).asReadonly();

  protected readonly note = computed(() => {
    const { family } = fieldTypeFacts(this.type());
    if (family === 'files') return 'Files are chosen anew for each run.';
    return family === 'container' ? 'Each entry begins with the default values of its fields.' : '';
  });
  /** The small ones: what they hold can be entered without the rest of the form. */
  protected readonly component = computed(() => {
    const type = this.type();
    // A button group takes the look of a whole field; the other types take that of a member.
    return (type === 'button-group' ? fieldLooks.field(type) : fieldLooks.member(type)).component;
  });
  /**
   * Built anew when the field changes, but with the same ids, so the label stays tied to its
   * input. Label and placeholder are replaced in a copy, which leaves the field's own texts as
   * they are.
   */
  protected readonly control = computed((): FieldControl => {
    const field = this.field();
    return {
      field: { ...field, label: 'Default value', placeholder: 'None' },
      id: this.id,
      labelId: `${this.id}-label`,
      noteId: `${this.id}-note`,
      path: '',
      value: this.value,
      choices: this.choices,
      required: this.no,
      readOnly: this.no,
      disabled: this.no,
      errors: this.noErrors,
      // An emptied control stores undefined, which means no default, rather than an empty text or
      // list.
      set: (value) => this.set({ defaultValue: isEmptyValue(value) ? undefined : value }),
    };
  });
  protected readonly inputs = computed(() => ({ control: this.control() }));
}
