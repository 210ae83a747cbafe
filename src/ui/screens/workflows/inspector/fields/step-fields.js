/**
 * Lists the inputs of a step by section and draws a field component for each one that applies. The
 * computed sections take the catalogue entry for the step's type, drop fields whose condition is
 * not met and group the rest. Unnamed sections are laid out directly, named ones inside a details
 * element. Changes from the fields pass through changed unaltered, and once the parent supplies
 * the edited step, the sections are worked out again.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, input, output } from '@angular/core';
import { plainText } from '#shared/workflow/json-value';
import { IconComponent } from '../../../../kit/icon/icon';
import { stepMeta } from '../../step-catalog/step-catalog';
import { StepFieldComponent } from './step-field';
/** The inputs of a step, as the catalogue lists them. What stands under a heading opens on demand. */
let StepFieldsComponent = class StepFieldsComponent {
    step = input.required();
    varsAll = input([]);
    changed = output();
    /** In the order of the catalogue. Those without a heading come first. */
    sections = computed(() => {
        const { type, inputs } = this.step();
        // A field without showWhen is always shown. Otherwise the value of another input, turned
        // into text, must be among those in equals, so an edit to that input can show or hide this
        // field. Hiding removes nothing from the step's inputs.
        const isShown = ({ showWhen }) => !showWhen || showWhen.equals.includes(plainText(inputs[showWhen.key]));
        const fields = (stepMeta(type).inputs ?? []).filter(isShown);
        // Groups stand in the order in which their first field occurs. With a, then b under
        // 'More', then c, the result is '' with a and c, followed by 'More' with b.
        const bySection = Map.groupBy(fields, ({ section = '' }) => section);
        return Array.from(bySection, ([name, fields]) => ({ name, fields }));
    });
};
StepFieldsComponent = __decorate([
    Component({
        selector: 'qx-step-fields',
        imports: [IconComponent, StepFieldComponent],
        template: `
    @for (section of sections(); track section.name) {
      @if (section.name) {
        <details>
          <summary><qx-icon name="chevron-right" [size]="14" />{{ section.name }}</summary>
          @for (field of section.fields; track field.key) {
            <qx-step-field
              [step]="step()"
              [field]="field"
              [varsAll]="varsAll()"
              (changed)="changed.emit($event)"
            />
          }
        </details>
      } @else {
        @for (field of section.fields; track field.key) {
          <qx-step-field
            [step]="step()"
            [field]="field"
            [varsAll]="varsAll()"
            (changed)="changed.emit($event)"
          />
        }
      }
    }
  `,
        styleUrl: './step-fields.css',
    })
], StepFieldsComponent);
export { StepFieldsComponent };
