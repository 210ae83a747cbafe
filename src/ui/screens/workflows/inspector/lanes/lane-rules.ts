/*
 * Lets the user set when each conditional lane of a step is taken. Rule edits are nested changes:
 * the rules editor emits a function for a condition group, and editRules wraps it in a function
 * for the whole step before passing it on. Labels, additions and removals travel through the same
 * output. The handlers identify lanes by id, because the step that receives the change need not be
 * the object on display.
 */
import { Component, computed, input, output } from '@angular/core';

import type { ConditionGroup, WorkflowBranch, WorkflowStep } from '#shared/workflow/definition';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import type { Change } from '../../editing/workflow-editing';
import { RulesEditorComponent } from '../../step-editors/rules/rules-editor';
import type { VariableGroup } from '../../variables/variable-group';
import { addCase, removeCase, whenBranches } from './lanes';

/**
 * Shown in place of a missing condition and used as the pattern for a new one. It must stay empty,
 * since all instances of the component share it.
 */
const NO_RULES: ConditionGroup = { match: 'all', rules: [] };

/** Edits when the lanes of a condition or a switch are taken. */
@Component({
  selector: 'qx-lane-rules',
  imports: [IconButtonComponent, IconComponent, RulesEditorComponent],
  template: `
    @if (step().type === 'SWITCH') {
      <header>
        <span class="qx-label">Cases</span>
        <button type="button" class="qx-button qx-button-ghost qx-button-small" (click)="add()">
          <qx-icon name="plus" [size]="12" />Add Case
        </button>
      </header>
      @for (lane of lanes(); track lane.id) {
        <section>
          <div class="case">
            <input
              #label
              class="qx-input"
              [attr.aria-label]="'Name of case ' + ($index + 1)"
              [value]="lane.label"
              (input)="edit(lane, { label: label.value })"
            />
            <button
              qxIconButton="trash"
              small
              [label]="'Remove case ' + lane.label"
              [disabled]="lanes().length < 2"
              (click)="remove(lane)"
            ></button>
          </div>
          <qx-rules-editor
            [condition]="lane.condition ?? noRules"
            [varsAll]="varsAll()"
            (changed)="editRules(lane, $event)"
          />
        </section>
      }
    } @else {
      @for (lane of lanes(); track lane.id) {
        <span class="qx-label">Condition</span>
        <qx-rules-editor
          [condition]="lane.condition ?? noRules"
          [varsAll]="varsAll()"
          (changed)="editRules(lane, $event)"
        />
      }
    }
  `,
  styleUrl: './lane-rules.css',
})
export class LaneRulesComponent {
  readonly step = input.required<WorkflowStep>();
  readonly varsAll = input<readonly VariableGroup[]>([]);
  readonly changed = output<Change<WorkflowStep>>();

  protected readonly noRules = NO_RULES;
  /**
   * Filters out the 'else' lane, so the count that disables the remove button covers real cases
   * only.
   */
  protected readonly lanes = computed(() => whenBranches(this.step()));

  protected add(): void {
    // Emitted without a wrapper, since its signature is that of a change to a step. The new lane's
    // id and label are made when the change is applied.
    this.changed.emit(addCase);
  }

  protected remove({ id }: WorkflowBranch): void {
    // Takes just the id out of the lane, so the emitted function does not depend on the displayed
    // object.
    this.changed.emit((step) => removeCase(step, id));
  }

  protected edit({ id }: WorkflowBranch, change: Partial<WorkflowBranch>): void {
    this.changed.emit((step) => {
      const lane = step.branches?.find((each) => each.id === id);
      // Overwrites only the keys present in change: { label: 'Paid' } renames the lane and leaves
      // its id, condition and steps alone.
      if (lane) Object.assign(lane, change);
    });
  }

  protected editRules({ id }: WorkflowBranch, change: Change<ConditionGroup>): void {
    this.changed.emit((step) => {
      const lane = step.branches?.find((each) => each.id === id);
      // The assignment inside the call matters: a lane without a condition first receives its own
      // copy of the empty group, and change then edits that copy in place. With a plain fallback
      // the edit would be lost, as nothing would tie the group to the lane.
      if (lane) change((lane.condition ??= structuredClone(NO_RULES)));
    });
  }
}
