/**
 * Edits the conditions under which a step branches. A SWITCH gets a list of named cases that can
 * be added, renamed and removed; any other step gets just the rules of its conditional lanes. The
 * lanes shown are read from the step input, but edits never write to them: each handler emits a
 * function that finds the lane again by its id in the step it is given. Adding and removing are
 * left to addCase and removeCase.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, input, output } from '@angular/core';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { RulesEditorComponent } from '../../step-editors/rules/rules-editor';
import { addCase, removeCase, whenBranches } from './lanes';
/**
 * One object shared by every lane that has no condition yet. It is for display, so an edit must
 * work on a clone, or the rules of one lane would turn up in others.
 */
const NO_RULES = { match: 'all', rules: [] };
/** Edits when the lanes of a condition or a switch are taken. */
let LaneRulesComponent = class LaneRulesComponent {
    step = input.required();
    varsAll = input([]);
    changed = output();
    noRules = NO_RULES;
    /**
     * Holds lanes of kind 'when' only. The lane for everything else has no rules and does not
     * appear here.
     */
    lanes = computed(() => whenBranches(this.step()));
    add() {
        // addCase already takes a step, so it serves as the change function itself.
        this.changed.emit(addCase);
    }
    remove({ id }) {
        // The button is disabled below two cases, and removeCase checks again when the change is
        // applied, by which time the step may have fewer lanes.
        this.changed.emit((step) => removeCase(step, id));
    }
    edit({ id }, change) {
        this.changed.emit((step) => {
            // The lane from the template belongs to the displayed step, not to the one being
            // edited, so only its id is used. If that lane is gone, nothing happens.
            const lane = step.branches?.find((each) => each.id === id);
            if (lane)
                Object.assign(lane, change);
        });
    }
    editRules({ id }, change) {
        this.changed.emit((step) => {
            const lane = step.branches?.find((each) => each.id === id);
            // The clone is stored in the lane before change runs, so what change writes ends up in
            // the step. An existing condition is passed on as it is.
            if (lane)
                change((lane.condition ??= structuredClone(NO_RULES)));
        });
    }
};
LaneRulesComponent = __decorate([
    Component({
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
], LaneRulesComponent);
export { LaneRulesComponent };
