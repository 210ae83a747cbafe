/**
 * Shows three lists for a step: what it reads, what it gives, and the variables that are there for
 * it, in groups that unfold. The first two come from contractFor(), the third from the input
 * `variables`. The component only displays; it changes neither the step nor the variables.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    // Without Reflect.decorate, the decorators run from the last to the first, and each gets what
    // the one before it returned, or the former value if it returned nothing.
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, input } from '@angular/core';
import { contractFor } from '../variables/step-contract';
/** Shows what a step reads, what it gives, and what else it could read. */
let DataContractComponent = class DataContractComponent {
    step = input.required();
    variables = input.required();
    /**
     * Worked out again when the step input changes, so both lists follow the step without further
     * wiring.
     */
    contract = computed(() => contractFor(this.step()));
    /**
     * Adds up the items of the groups: groups of 3 and 2 give 5, and no groups give 0.
     */
    variableCount = computed(() => this.variables().reduce((count, { items }) => count + items.length, 0));
};
DataContractComponent = __decorate([
    Component({
        selector: 'qx-data-contract',
        template: `
    <div>
      <h4>Inputs</h4>
      @for (item of contract().reads; track item.token) {
        <code [title]="item.hint">{{ item.label }}</code>
      } @empty {
        <p>Nothing by itself</p>
      }
    </div>
    <div>
      <h4>Outputs</h4>
      @for (item of contract().produces; track item.token) {
        <code [title]="item.hint">{{ item.label }}</code>
      } @empty {
        <p>Nothing</p>
      }
    </div>
    <div>
      <h4>
        Available variables <span>{{ variableCount() }}</span>
      </h4>
      @for (group of variables(); track group.label) {
        <details>
          <summary>
            {{ group.label }} <span>{{ group.items.length }}</span>
          </summary>
          @for (item of group.items; track item.token) {
            <code [title]="item.hint">{{ item.label }}</code>
          }
        </details>
      }
    </div>
  `,
        styleUrl: './data-contract.css',
    })
], DataContractComponent);
export { DataContractComponent };
