/*
 * Edits a condition: whether all or any of its rules must match, and the rules themselves. The
 * condition that comes in is not written to here. The handlers emit functions for the parent to
 * run on its own draft, and the rows are drawn again from the condition that comes back. Rules are
 * addressed by their index, so their order in the condition is the order on screen.
 */
import { Component, computed, input, output } from '@angular/core';

import type { ConditionGroup, ConditionRule } from '#shared/workflow/definition';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import type { Change } from '../../editing/workflow-editing';
import { type VariableGroup, tokenOf } from '../../variables/variable-group';
import { VariablePickerComponent } from '../../variables/variable-picker';
import { injectRowFocus } from '../row-focus';
import { operatorOptions, valuePlaceholder } from './condition-operators';

const MATCHES: readonly SelectOption<ConditionGroup['match']>[] = [
  { value: 'all', label: 'AND (All rules must match)' },
  { value: 'any', label: 'OR (Any rule can match)' },
];

/** Edits when a lane of a workflow is taken. */
@Component({
  selector: 'qx-rules-editor',
  imports: [IconButtonComponent, IconComponent, SelectComponent, VariablePickerComponent],
  templateUrl: './rules-editor.html',
  styleUrl: './rules-editor.css',
})
export class RulesEditorComponent {
  readonly condition = input.required<ConditionGroup>();
  readonly varsAll = input<readonly VariableGroup[]>([]);
  readonly changed = output<Change<ConditionGroup>>();

  private readonly focusRow = injectRowFocus();
  /** A condition that was written by hand may lack them. */
  protected readonly rules = computed(() => this.condition().rules ?? []);
  protected readonly matches = MATCHES;
  protected readonly operators = operatorOptions;
  protected readonly valuePlaceholder = valuePlaceholder;

  /** "+49" means nothing as a pattern. One that a template completes is not known yet. */
  protected isBrokenPattern({ operator, value }: ConditionRule): boolean {
    if (!['matches', 'notMatches'].includes(operator) || value.includes('{{')) return false;
    // "/^a+/gi" gives "^a+", while "^\d+$" has no slashes around it, so the default takes the
    // whole trimmed value. Only the pattern is judged, not the flags.
    const [, pattern = value.trim()] = /^\/(.+)\/[a-z]*$/s.exec(value.trim()) ?? [];
    try {
      // A RegExp is an object, so this gives false whenever the constructor succeeds. The answer
      // true comes from the catch.
      return !new RegExp(pattern);
    } catch {
      return true;
    }
  }

  protected setMatch(match: ConditionGroup['match'] | null): void {
    if (match) this.changed.emit((condition) => (condition.match = match));
  }

  protected add(): void {
    this.changed.emit((condition) => {
      // The fallback of the `rules` signal is only for display, so the list must be created in the
      // condition itself before a push.
      condition.rules ??= [];
      condition.rules.push({ variable: '', operator: 'equals', value: '' });
    });
    this.focusRow(Infinity);
  }

  protected set(index: number, change: Partial<ConditionRule>): void {
    // Only the given fields are overwritten, so a new operator keeps the value. If the index is
    // gone, the change lands in a throwaway object and the condition stays as it is.
    this.changed.emit(({ rules }) => Object.assign(rules[index] ?? {}, change));
  }

  protected pickVariable(index: number, reference: string): void {
    // A rule names its variable without braces: "{{ results.status }}" is stored as
    // "results.status".
    this.set(index, { variable: tokenOf(reference) });
  }

  protected remove(index: number): void {
    this.changed.emit(({ rules }) => rules.splice(index, 1));
    this.focusRow(index);
  }
}
