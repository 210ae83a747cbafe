/*
 * Shows a rule as a sentence and, when opened, lets its conditions and actions be edited. Rows
 * emit small change functions; `changeCondition` and `changeAction` wrap them with a lookup by id,
 * and `change` wraps the result once more with a lookup of the rule, so a single layout edit
 * reaches the right object. Toggling, duplicating and removing the rule are passed to the parent,
 * which owns the list.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import type { FormCondition } from '#shared/forms/condition';
import { describeRule } from '#shared/forms/evaluation/describe-rule';
import type { LogicAction, LogicRule } from '#shared/forms/layout';

import { IconComponent } from '../../../../../kit/icon/icon';
import { ActionMenuComponent } from '../../../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../../../kit/menu/menu-entries';
import { SelectComponent } from '../../../../../kit/select/select';
import type { Change } from '../../../../../services/editing/record-editing';
import { FormBuilder } from '../../form-builder';
import { OpenApp } from '../../open-app';
import { focusLater } from '../focus-later';
import { ActionRowComponent } from './action-row';
import { ConditionRowComponent } from './condition-row';
import { GROUP_OPTIONS } from './logic-choices';
import { newAction, newCondition } from './logic-edits';

/**
 * The ids are what the parent's handler receives; it compares them with 'duplicate'.
 */
const MENU: readonly ActionMenuItem[] = [
  { id: 'duplicate', label: 'Duplicate', icon: 'copy' },
  { id: 'remove', label: 'Remove', icon: 'trash', danger: true, startsGroup: true },
];

/** A rule in one sentence, which opens to its conditions and actions. */
@Component({
  selector: 'qx-rule-card',
  imports: [
    ActionMenuComponent,
    ActionRowComponent,
    ConditionRowComponent,
    IconComponent,
    SelectComponent,
  ],
  host: { '[attr.data-rule-id]': 'rule().id', '[class.off]': '!rule().enabled' },
  templateUrl: './rule-card.html',
  styleUrl: './rule-card.css',
})
export class RuleCardComponent {
  private readonly open = inject(OpenApp);
  private readonly builder = inject(FormBuilder);
  private readonly focusLater = focusLater();

  readonly rule = input.required<LogicRule>();
  readonly isOpen = input(false);
  readonly toggled = output();
  readonly act = output<string>();

  protected readonly menu = MENU;
  protected readonly groupOptions = GROUP_OPTIONS;
  /**
   * The sentence needs the fields and the layout as well as the rule, so it is worked out again
   * when any of them changes.
   */
  protected readonly summary = computed(() =>
    describeRule(this.rule(), this.builder.fields(), this.builder.layout()),
  );
  protected readonly issues = computed(() =>
    this.builder.healthIssues().filter(({ componentId }) => componentId === this.rule().id),
  );
  /**
   * Counts the groups directly inside the outer one; groups nested deeper are not included.
   */
  protected readonly innerGroups = computed(() => this.rule().when.groups?.length ?? 0);

  /**
   * The path by which this card edits its rule. The id is read first, and the rule is then looked
   * up in the layout being edited, because `rule()` serves only for reading. A rule that has gone
   * in the meantime is left alone.
   */
  protected change(change: Change<LogicRule>): void {
    const { id } = this.rule();
    this.open.editLayout(({ rules }) => {
      const rule = rules.find((each) => each.id === id);
      if (rule) change(rule);
    });
  }

  /**
   * Merges top-level keys only: passing `when` would replace the whole group, which is why the
   * operator has a method of its own.
   */
  protected set(values: Partial<LogicRule>): void {
    this.change((rule) => void Object.assign(rule, values));
  }

  /**
   * Changes how the outer conditions combine; inner groups keep their own operator.
   */
  protected setOperator(operator: LogicRule['when']['operator']): void {
    this.change(({ when }) => void (when.operator = operator));
  }

  protected addCondition(): void {
    // A condition needs a field to ask about, so it starts with the first one on offer, and
    // nothing is added if there is none.
    const fieldId = this.builder.fieldReferenceOptions()[0]?.value;
    if (fieldId) this.change(({ when }) => void when.conditions.push(newCondition(fieldId)));
  }

  /**
   * Searches the outer conditions only; a condition within an inner group is not found and stays
   * unchanged.
   */
  protected changeCondition(id: string, change: Change<FormCondition>): void {
    this.change(({ when }) => {
      const condition = when.conditions.find((each) => each.id === id);
      if (condition) change(condition);
    });
  }

  protected removeCondition(id: string): void {
    this.change(({ when }) => {
      when.conditions = when.conditions.filter((each) => each.id !== id);
    });
    // The button that was pressed disappears with its row, so the focus is sent to the one that
    // adds a condition.
    this.focusLater(['.add-condition']);
  }

  protected addAction(): void {
    // Takes the last field of the form as the starting target, where `addCondition` takes the
    // first on offer. The new action is 'show' until the user changes it.
    const targetId = this.builder.fields().at(-1)?.id;
    if (targetId) this.change(({ actions }) => void actions.push(newAction(targetId)));
  }

  /**
   * Ids, not positions, identify the action, so a change still meets its own row after another one
   * was removed.
   */
  protected changeAction(id: string, change: Change<LogicAction>): void {
    this.change(({ actions }) => {
      const action = actions.find((each) => each.id === id);
      if (action) change(action);
    });
  }

  protected removeAction(id: string): void {
    this.change((rule) => {
      rule.actions = rule.actions.filter((each) => each.id !== id);
    });
    this.focusLater(['.add-action']);
  }
}
