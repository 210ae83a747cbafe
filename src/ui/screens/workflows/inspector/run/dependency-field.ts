/*
 * Edits the list of steps that one workflow step waits for, through a button with a floating
 * multi-select list. What is shown is derived from the `workflow` and `step` inputs by the
 * functions in `dependencies`; the component itself keeps no choice. Clicking an entry sends a
 * `Change` on `changed`, and the list shows the new state once the edited step comes back through
 * the inputs. The hints below sum up both directions and explain what waiting means in the
 * workflow's run mode.
 */
import { Component, computed, input, output, viewChild } from '@angular/core';

import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';

import { IconComponent } from '../../../../kit/icon/icon';
import { moveFocus } from '../../../../kit/menu/arrow-keys';
import { FloatingPanelDirective } from '../../../../kit/menu/floating-panel';
import { type PanelPlace, positionsAt } from '../../../../kit/menu/panel-place';
import { numberOf } from '../../editing/step-lists';
import type { Change } from '../../editing/workflow-editing';
import {
  dependencyModeNote,
  downstreamOf,
  otherSteps,
  toggleDependency,
  upstreamOf,
} from './dependencies';

/**
 * Kept outside the class since it depends on no instance; the order puts the place below the
 * button first.
 */
const positions = positionsAt(4, ['below-start', 'above-start']);

/** Chooses for which other steps a step waits. */
@Component({
  selector: 'qx-dependency-field',
  imports: [FloatingPanelDirective, IconComponent],
  template: `
    <span class="qx-label" [id]="'depends-' + step().id">Depends on</span>
    <button
      #trigger
      type="button"
      class="qx-input"
      aria-haspopup="listbox"
      [attr.aria-labelledby]="'depends-' + step().id + ' depends-value-' + step().id"
      [attr.aria-expanded]="isOpen()"
      (click)="panel().toggle()"
    >
      <span class="value" [id]="'depends-value-' + step().id" [class.none]="!upstream().length">
        {{ upstream().length ? names(upstream()) : 'No other step' }}
      </span>
      <qx-icon name="chevron" [size]="14" />
    </button>
    <ng-template [qxFloatingPanel]="trigger" [place]="place" tabInside>
      <div
        class="qx-popover"
        role="listbox"
        aria-multiselectable="true"
        aria-label="Steps to wait for"
        (keydown)="moveFocus($event)"
      >
        @for (other of candidates(); track other.id) {
          <button
            type="button"
            role="option"
            class="qx-popover-item"
            [attr.aria-selected]="isChosen(other)"
            (click)="toggle(other)"
          >
            <span class="number">{{ numberOf(other) }}</span>
            <span class="name">{{ other.name }}</span>
            @if (isChosen(other)) {
              <qx-icon name="check" [size]="14" />
            }
          </button>
        }
      </div>
    </ng-template>
    <p class="qx-hint">
      Upstream {{ upstream().length }}: {{ names(upstream()) || 'None' }} · Downstream
      {{ downstream().length }}: {{ names(downstream()) || 'None' }}
    </p>
    <p class="qx-hint">{{ note() }}</p>
  `,
  styleUrl: './dependency-field.css',
})
export class DependencyFieldComponent {
  /**
   * Must belong together with `step`: both inputs have to come from the same state of the
   * workflow.
   */
  readonly workflow = input.required<WorkflowDefinition>();
  readonly step = input.required<WorkflowStep>();
  readonly changed = output<Change<WorkflowStep>>();

  /**
   * Finds the directive on the `ng-template`; reading it before the view is created throws.
   */
  protected readonly panel = viewChild.required(FloatingPanelDirective);
  protected readonly isOpen = computed(() => this.panel().isOpen());
  /**
   * `otherSteps` looks the step up by identity, so a copy of it, even with the same id, gives an
   * empty list.
   */
  protected readonly candidates = computed(() => otherSteps(this.workflow(), this.step()));
  /**
   * Follows the order of the workflow's steps, not the order in which the ids were added to
   * `dependsOn`.
   */
  protected readonly upstream = computed(() => upstreamOf(this.workflow(), this.step()));
  /**
   * Found by searching the other way, for steps whose `dependsOn` names this one; they can only be
   * changed from those steps.
   */
  protected readonly downstream = computed(() => downstreamOf(this.workflow(), this.step()));
  protected readonly note = computed(() => dependencyModeNote(this.workflow()));

  /**
   * The template cannot see imports, so the function is handed on as a member; the listbox calls
   * it for each key press.
   */
  protected readonly moveFocus = moveFocus;
  /**
   * Gets the rectangle to measure against and keeps a narrow button from squeezing the names: 200
   * becomes 260, while 400.5 becomes 401.
   */
  protected readonly place = ({ width }: DOMRect): PanelPlace => ({
    positions,
    width: Math.max(Math.round(width), 260),
    maxHeight: 300,
  });
  /**
   * Returns an empty text for no steps, and the template's `||` then shows `None`.
   */
  protected readonly names = (steps: readonly WorkflowStep[]) =>
    steps.map(({ name }) => name).join(', ');
  protected readonly numberOf = numberOf;
  /**
   * Reads the `step` signal at each call, so the ticks follow the input; a missing `dependsOn`
   * means that nothing is chosen.
   */
  protected readonly isChosen = ({ id }: WorkflowStep) =>
    this.step().dependsOn?.includes(id) ?? false;

  /**
   * Sends only the id into the change. Removing the last one deletes `dependsOn` from the step
   * instead of leaving an empty list.
   */
  protected toggle({ id }: WorkflowStep): void {
    this.changed.emit((step) => toggleDependency(step, id));
  }
}
