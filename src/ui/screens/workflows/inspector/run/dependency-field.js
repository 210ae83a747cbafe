/**
 * Shows which steps a workflow step waits for and lets the user change them in a floating list.
 * The `workflow` and `step` inputs feed computed lists of candidates, upstream and downstream
 * steps, all worked out by the functions in `dependencies`. The button opens the panel, and a
 * click on an entry emits a function that toggles that step's id. The listener must apply it; the
 * ticks and the summary are then derived from the new inputs.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    // The one call below passes two arguments, which makes the class the starting value of `r`.
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, input, output, viewChild } from '@angular/core';
import { IconComponent } from '../../../../kit/icon/icon';
import { moveFocus } from '../../../../kit/menu/arrow-keys';
import { FloatingPanelDirective } from '../../../../kit/menu/floating-panel';
import { positionsAt } from '../../../../kit/menu/panel-place';
import { dependencyModeNote, downstreamOf, otherSteps, toggleDependency, upstreamOf, } from './dependencies';
/**
 * Built once for the module and shared by the component's instances; below the button is listed
 * before above it.
 */
const positions = positionsAt(4, ['below-start', 'above-start']);
/** Chooses for which other steps a step waits. */
let DependencyFieldComponent = class DependencyFieldComponent {
    workflow = input.required();
    step = input.required();
    changed = output();
    /**
     * A required query throws when it is read before the view exists, so the panel is reached from
     * the template and its events, not from a constructor.
     */
    panel = viewChild.required(FloatingPanelDirective);
    isOpen = computed(() => this.panel().isOpen());
    /**
     * In a workflow that runs by order these are the earlier steps; in one that runs by
     * dependencies, steps that already wait for this one are left out, which prevents a circle.
     */
    candidates = computed(() => otherSteps(this.workflow(), this.step()));
    /**
     * Built from the workflow's steps, so an id in `dependsOn` that matches no step is neither
     * named nor counted.
     */
    upstream = computed(() => upstreamOf(this.workflow(), this.step()));
    downstream = computed(() => downstreamOf(this.workflow(), this.step()));
    note = computed(() => dependencyModeNote(this.workflow()));
    /**
     * Repeated as a member because a template can only call what the class exposes.
     */
    moveFocus = moveFocus;
    /**
     * The panel follows the button's width but not below 260: a width of 180.4 gives 260, and
     * 320.6 gives 321.
     */
    place = ({ width }) => ({
        positions,
        width: Math.max(Math.round(width), 260),
        maxHeight: 300,
    });
    /**
     * An empty list gives an empty text, which the template replaces with `None`.
     */
    names = (steps) => steps.map(({ name }) => name).join(', ');
    /**
     * Pads to two digits: order 3 becomes `03`, 12 stays `12` and 100 stays `100`.
     */
    numberOf = ({ order }) => String(order).padStart(2, '0');
    /**
     * A step that waits for nothing may have no `dependsOn` at all, so its absence counts as not
     * chosen.
     */
    isChosen = ({ id }) => this.step().dependsOn?.includes(id) ?? false;
    /**
     * Does not close the panel, so several steps can be picked in a row.
     */
    toggle({ id }) {
        this.changed.emit((step) => toggleDependency(step, id));
    }
};
// Replaces the binding with whatever the decorator call returns, so the export below hands out the
// decorated class.
DependencyFieldComponent = __decorate([
    Component({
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
], DependencyFieldComponent);
export { DependencyFieldComponent };
