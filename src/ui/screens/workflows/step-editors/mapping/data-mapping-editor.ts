/*
 * Edits the mappings of a step as rows of key and value, and opens the studio for the rest. The
 * rows are a normalized view of the step's input; an edit of them is wrapped by changeRules, which
 * makes a change of the list into a change of the step. The parent applies it and passes the step
 * back, which renews the rows.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject, input, output } from '@angular/core';

import { normalizeMappingRules } from '#shared/steps/data/mapping-rules';
import type { WorkflowStep } from '#shared/workflow/definition';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import type { Change } from '../../editing/workflow-editing';
import { openMappingStudioDialog } from '../../mapping/open-mapping-studio';
import { type VariableGroup, appendReference } from '../../variables/variable-group';
import { VariablePickerComponent } from '../../variables/variable-picker';
import { injectRowFocus } from '../row-focus';
import { EMPTY_RULE, changeRules } from './mapping-list';

/** Edits which values a step publishes, and under which names. The studio has everything else. */
@Component({
  selector: 'qx-data-mapping-editor',
  imports: [IconButtonComponent, IconComponent, VariablePickerComponent],
  templateUrl: './data-mapping-editor.html',
  styleUrl: './data-mapping-editor.css',
})
export class DataMappingEditorComponent {
  readonly step = input.required<WorkflowStep>();
  readonly varsAll = input<readonly VariableGroup[]>([]);
  readonly changed = output<Change<WorkflowStep>>();

  private readonly dialog = inject(Dialog);
  private readonly focusRow = injectRowFocus();
  /**
   * Edits find their rule by its position here, so this order has to match the list that
   * changeRules hands to them.
   */
  protected readonly rules = computed(() => normalizeMappingRules(this.step().inputs['mappings']));

  protected add(): void {
    // Adds a copy, as the constant itself would be one object shared by all added rows.
    this.changed.emit(changeRules((rules) => rules.push({ ...EMPTY_RULE })));
    this.focusRow(Infinity);
  }

  protected set(
    index: number,
    change: { readonly key: string } | { readonly value: string },
  ): void {
    // Replaces the key or the value and leaves the other fields of the rule alone, such as a type
    // or default set elsewhere.
    this.changed.emit(changeRules((rules) => Object.assign(rules[index] ?? {}, change)));
  }

  protected pick(index: number, reference: string): void {
    this.changed.emit(
      changeRules((rules) => {
        const rule = rules[index];
        if (rule) rule.value = appendReference(rule.value, reference);
      }),
    );
  }

  protected remove(index: number): void {
    this.changed.emit(changeRules((rules) => rules.splice(index, 1)));
    this.focusRow(index);
  }

  protected async openStudio(): Promise<void> {
    const result = await openMappingStudioDialog(this.dialog, this.step());
    // Without a result the step stays untouched. Otherwise the merge is shallow: a field of the
    // step that the result contains is replaced whole.
    if (result) this.changed.emit((step) => Object.assign(step, result));
  }
}
