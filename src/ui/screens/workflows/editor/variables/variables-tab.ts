/*
 * Connects the variables form with VariablesDraft, which holds the state and the rules. The
 * component adds the choices for the selects, the reference text of a variable, and the focus
 * after rows come and go. Both row actions change the draft first and ask for the focus second,
 * since the index refers to the changed list.
 */
import { Component, computed, inject, linkedSignal } from '@angular/core';

import { WORKFLOW_VARIABLE_MAX_COUNT } from '#shared/workflow/variables';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { PageStateComponent } from '../../../../kit/page/page-state';
import { SelectComponent } from '../../../../kit/select/select';
import { CopyButtonComponent } from '../../../../kit/small/copy-button';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { injectRowFocus } from '../../step-editors/row-focus';
import { referenceTo } from '../../variables/variable-group';
import { PanelHeadingComponent } from '../panel-heading';
import { TabHeadingComponent } from '../tab-heading';
import { VARIABLE_TYPES } from './variable-values';
import { VariablesDraft } from './variables-draft';

/** The settings that every step of the workflow can read. */
@Component({
  selector: 'qx-variables-tab',
  imports: [
    CopyButtonComponent,
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    PageStateComponent,
    PanelHeadingComponent,
    SelectComponent,
    TabHeadingComponent,
  ],
  templateUrl: './variables-tab.html',
  styleUrls: ['../advanced-text.css', './variables-tab.css'],
})
export class VariablesTabComponent {
  private readonly focusRow = injectRowFocus();
  protected readonly draft = inject(VariablesDraft);

  protected readonly most = WORKFLOW_VARIABLE_MAX_COUNT;
  protected readonly types = VARIABLE_TYPES.map((type) => ({ value: type, label: type }));
  /**
   * Texts and not booleans, because the draft reads a boolean by comparing the text with "true".
   */
  protected readonly answers = ['true', 'false'].map((value) => ({ value, label: value }));
  /**
   * For the key "limit" the reference is made from the path "variables.limit".
   */
  protected readonly tokenOf = (key: string) => referenceTo(`variables.${key}`);
  /**
   * The first variable, or undefined while there is none.
   */
  protected readonly example = computed(() => this.draft.variableEntries()[0]);
  /**
   * Follows whether the JSON is wrong, and can be set by hand in between. Typing on while it stays
   * wrong does not undo that choice.
   */
  protected readonly advancedVariablesOpen = linkedSignal(() => this.draft.isJsonWrong());

  protected addVariable(): void {
    this.draft.addVariable();
    // The new key goes after the existing ones, so Infinity stands for the end without counting
    // the rows.
    this.focusRow(Infinity);
  }

  protected removeVariable(key: string, index: number): void {
    this.draft.removeVariable(key);
    // The row after the removed one has moved up to this index: of rows 0, 1 and 2, removing 1
    // makes the last one row 1.
    this.focusRow(index);
  }
}
