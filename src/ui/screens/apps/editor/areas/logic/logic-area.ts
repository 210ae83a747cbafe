/*
 * Lists the rules and calculations of the form and handles adding, copying and removing them. Each
 * handler first edits the open app, then moves the focus, because the element that had it may be
 * gone or a new one may have appeared. `openRule` holds the id of the expanded rule, with an empty
 * string for none.
 */
import { Component, inject, signal } from '@angular/core';

import { IconComponent } from '../../../../../kit/icon/icon';
import { FormBuilder } from '../../form-builder';
import { addCalculation, addLogicRule } from '../../layout-edits';
import { OpenApp } from '../../open-app';
import { AreaBlockComponent } from '../area-block';
import { focusLater } from '../focus-later';
import { CalculationRowComponent } from './calculation-row';
import { duplicateLogicRule } from './logic-edits';
import { RuleCardComponent } from './rule-card';

/** What the form does by itself while somebody fills it in. */
@Component({
  selector: 'qx-logic-area',
  imports: [AreaBlockComponent, CalculationRowComponent, IconComponent, RuleCardComponent],
  templateUrl: './logic-area.html',
  styleUrl: './logic-area.css',
})
export class LogicAreaComponent {
  private readonly open = inject(OpenApp);
  protected readonly builder = inject(FormBuilder);
  private readonly focusLater = focusLater();

  /** One at a time: the others read as sentences. */
  protected readonly openRule = signal('');

  /**
   * With r1 open, toggling r1 closes it, while toggling r2 replaces it, so no second card stays
   * open.
   */
  protected toggle(id: string): void {
    this.openRule.update((open) => (open === id ? '' : id));
  }

  protected addRule(): void {
    // Opens something only if the edit reports success. The layout is read after the edit, because
    // the new rule and its id do not exist before.
    if (this.open.edit(addLogicRule)) this.show(this.builder.layout().rules.at(-1)?.id);
  }

  protected addCalculation(): void {
    if (this.open.edit(addCalculation)) this.focusLater(['qx-calculation-row .name'], true);
  }

  protected removeCalculation(id: string): void {
    this.open.removePart('calculation', id);
    this.focusLater(['.add-calculation']);
  }

  protected act(action: string, id: string): void {
    const { rules } = this.builder.layout();
    const index = rules.findIndex((rule) => rule.id === id);
    if (action === 'duplicate') {
      this.open.editLayout((layout) => void duplicateLogicRule(layout.rules, id));
      // The copy is inserted directly behind its original, hence `index + 1` in the layout as it
      // stands after the edit.
      this.show(this.builder.layout().rules[index + 1]?.id);
    } else {
      this.open.editLayout((layout) => void layout.rules.splice(index, 1));
      // Uses the list read before the edit to find a neighbour: of r1, r2 and r3, removing r2
      // focuses r3, and removing r3 focuses r2. With no neighbour the id is undefined and becomes
      // an empty string.
      this.focus((rules[index + 1] ?? rules[index - 1])?.id);
    }
  }

  private show(id = ''): void {
    this.openRule.set(id);
    this.focus(id);
  }

  private focus(id = ''): void {
    // The id is escaped because it goes into a selector, where a quote or backslash would break
    // the syntax.
    this.focusLater([`[data-rule-id="${CSS.escape(id)}"] .head`, '.add-rule']);
  }
}
