import { Component, booleanAttribute, computed, inject, input } from '@angular/core';
import { ElementRef, Injector, afterNextRender } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { addOption, labelsOf, optionValueBeside } from './field-edits';
import { FieldPartDirective } from './field-part';
import { parseOptions } from './parse-options';

/** The choices of a field: what people read, and what is stored. */
@Component({
  selector: 'qx-option-rows',
  imports: [IconButtonComponent, IconComponent],
  templateUrl: './option-rows.html',
  styleUrl: './option-rows.css',
})
export class OptionRowsComponent extends FieldPartDirective {
  /** The field is new, and nothing relies on its stored values yet. */
  readonly isNew = input(false, { transform: booleanAttribute });
  /** A choice needs one at least. */
  readonly keepsOne = input(false, { transform: booleanAttribute });

  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected readonly options = computed(() => {
    const labels = labelsOf(this.field());
    return (this.field().options ?? []).map((value, index) => ({ value, label: labels[index] }));
  });
  /** Values that were made here, and follow their label until somebody writes them. */
  private readonly made = new Set<string>();

  protected add(): void {
    this.changed.emit((field) => {
      addOption(field);
      this.made.add(field.options?.at(-1) ?? '');
    });
    this.focusLast();
  }

  protected setLabel(index: number, label: string): void {
    this.changed.emit((field) => {
      field.optionLabels = labelsOf(field).with(index, label);
    });
  }

  /** Once the whole label is there. */
  protected followLabel(index: number, label: string): void {
    const value = this.field().options?.[index] ?? '';
    // Without a label, people read the value.
    if (!label.trim()) return this.setLabel(index, value);
    const others = (this.field().options ?? []).toSpliced(index, 1);
    const next = optionValueBeside(label, others);
    const isOwn = this.made.has(value) || (this.isNew() && /^option_\d+$/.test(value));
    if (!isOwn || others.includes(next)) return;
    this.made.add(next);
    this.changed.emit((field) => {
      field.options = field.options?.with(index, next);
    });
  }

  protected setValue(index: number, value: string): void {
    this.made.delete(this.field().options?.[index] ?? '');
    this.changed.emit((field) => {
      // The label does not change with the value that it may have stood for.
      field.optionLabels = labelsOf(field);
      field.options = field.options?.with(index, value);
    });
  }

  protected remove(index: number): void {
    this.changed.emit((field) => {
      field.optionLabels = labelsOf(field).toSpliced(index, 1);
      field.options = field.options?.toSpliced(index, 1);
    });
    this.focusLast();
  }

  protected addMany(input: HTMLInputElement): void {
    const more = parseOptions(input.value, this.field().options);
    if (more.length === 0) return;
    this.changed.emit((field) => {
      field.optionLabels = [...labelsOf(field), ...more.map(({ label }) => label)];
      field.options = [...(field.options ?? []), ...more.map(({ value }) => value)];
    });
    for (const { value, isMade } of more) if (isMade) this.made.add(value);
    input.value = '';
  }

  private focusLast(): void {
    const focus = () => {
      const labels = [...this.element.querySelectorAll<HTMLInputElement>('.label')];
      (labels.at(-1) ?? this.element.querySelector<HTMLElement>('.add'))?.focus();
      labels.at(-1)?.select();
    };
    afterNextRender(focus, { injector: this.injector });
  }
}
