/*
 * Shows one action of a rule and turns what the user enters into change functions. These leave
 * through `changed`, and the parent applies them to the action in the layout it is editing.
 * `hideFirst` is the exception: it needs a second rule, so it edits the list of rules directly.
 * The target and the type limit each other through the two option lists, and changing either may
 * drop data that belonged to the former choice.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import type { LogicAction } from '#shared/forms/layout';

import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../../kit/select/select';
import type { Change } from '../../../../../services/editing/record-editing';
import { FormBuilder } from '../../form-builder';
import { OpenApp } from '../../open-app';
import { actionOptions, targetOptions } from './logic-choices';
import { changeActionType, hideBefore, isValueAction, showsInVain } from './logic-edits';
import { ValueInputComponent } from './value-input';
import { textOf, valueOf } from './value-kind';

/** What a rule does with one field, section or page. */
@Component({
  selector: 'qx-action-row',
  imports: [IconButtonComponent, SelectComponent, ValueInputComponent],
  templateUrl: './action-row.html',
  styleUrl: './logic-row.css',
})
export class ActionRowComponent {
  protected readonly builder = inject(FormBuilder);
  private readonly open = inject(OpenApp);

  readonly action = input.required<LogicAction>();
  /**
   * Carries a function that alters the action handed to it, not a finished action, so the receiver
   * decides which object is changed.
   */
  readonly changed = output<Change<LogicAction>>();
  readonly removed = output();

  protected readonly types = computed(() => actionOptions(this.action().target));
  /**
   * Counterpart of `types`: with 'set-value' chosen, sections and pages are disabled here, and
   * with a section chosen, 'set-value' is disabled there.
   */
  protected readonly kinds = computed(() => targetOptions(this.action().type));
  protected readonly setsValue = computed(() => isValueAction(this.action().type));
  protected readonly options = computed(() => textOf(this.action().options ?? []));
  protected readonly field = computed(() =>
    this.builder.fields().find(({ id }) => id === this.action().targetId),
  );
  /** All that can be named, also what has no value. */
  protected readonly targets = computed(() => {
    const { sections, pages } = this.builder.layout();
    switch (this.action().target) {
      case 'section':
        return sections.map(({ id, title }) => ({ value: id, label: title || 'Untitled section' }));
      case 'page':
        return pages.map(({ id, title }) => ({ value: id, label: title || 'Untitled page' }));
      default:
        return this.builder
          .fields()
          .map(({ id, label }) => ({ value: id, label: label || 'Untitled field' }));
    }
  });

  /**
   * Holds back for fields of type 'hidden' and for a target that is empty or no longer exists;
   * otherwise it asks whether an enabled rule, up to and including this one, hides the same
   * target.
   */
  protected readonly isVain = computed(
    () =>
      this.field()?.type !== 'hidden' &&
      this.targets().some(({ value }) => value === this.action().targetId) &&
      showsInVain(this.builder.layout().rules, this.action()),
  );

  /**
   * Once the new rule stands before this one, `showsInVain` finds its hide action and `isVain`
   * turns false.
   */
  protected hideFirst(): void {
    this.open.editLayout(({ rules }) => hideBefore(rules, this.action()));
  }

  protected set(values: Partial<LogicAction>): void {
    this.changed.emit((action) => void Object.assign(action, values));
  }

  protected setType(type: LogicAction['type']): void {
    // The target is left out, so that 'copy-value' does not start by copying a field onto itself.
    const others = this.builder
      .fieldReferenceOptions()
      .filter(({ value }) => value !== this.action().targetId);
    // Either id may be undefined in a form without a suitable part; `changeActionType` then leaves
    // that reference unset.
    const offered = {
      fieldId: others[0]?.value,
      calculationId: this.builder.calculationOptions()[0]?.value,
    };
    this.changed.emit((action) => changeActionType(action, type, offered));
  }

  protected setKind(target: LogicAction['target']): void {
    // An id of one kind names nothing in another list, so the target is emptied together with the
    // switch. Picking the current kind again keeps it.
    if (target !== this.action().target) this.set({ target, targetId: '' });
  }

  protected setOptions(text: string): void {
    // The cast holds because the 'list' kind gives an array of strings: 'A, B, ,C' becomes ['A',
    // 'B', 'C'], without the blank part.
    this.set({ options: valueOf(text, 'list') as string[] });
  }
}
