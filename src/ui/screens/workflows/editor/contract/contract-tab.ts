/*
 * Lays out both sides of the contract as forms and, in a folding section, as JSON text. Both views
 * work on one draft, so an accepted change in either appears in the other. Text goes to the draft
 * on every input event, which means half-typed JSON is refused for a moment but stays in its text
 * area. One error line below serves both sides and both views; when both sides have a message, it
 * shows that of the inputs.
 */
import { Component, inject, linkedSignal } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { TabHeadingComponent } from '../tab-heading';
import { ContractDraft } from './contract-draft';
import { ContractSideComponent } from './contract-side';

/** What a parent workflow gives to this one, and gets back from it. */
@Component({
  selector: 'qx-contract-tab',
  imports: [ContractSideComponent, FieldErrorComponent, IconComponent, TabHeadingComponent],
  template: `
    <qx-tab-heading title="Reusable workflow contract">
      Describe what a parent workflow must provide and what it receives back. Use this only when the
      workflow is called as a reusable component.
    </qx-tab-heading>
    <div class="sides">
      <qx-contract-side side="inputs" />
      <qx-contract-side side="outputs" />
    </div>
    <details
      #advanced
      class="qx-card"
      [open]="advancedContractOpen()"
      (toggle)="advancedContractOpen.set(advanced.open)"
    >
      <summary><qx-icon name="chevron-right" [size]="15" />Advanced contract JSON</summary>
      <div class="sides">
        <label class="qx-field">
          <span class="qx-label">Inputs (JSON array)</span>
          <textarea
            #inputs
            class="qx-input qx-mono"
            rows="8"
            spellcheck="false"
            [value]="draft.contractInputsJson()"
            [attr.aria-invalid]="draft.isTextWrong('inputs')"
            (input)="draft.updateContract('inputs', inputs.value)"
          ></textarea>
        </label>
        <label class="qx-field">
          <span class="qx-label">Outputs (JSON array)</span>
          <textarea
            #outputs
            class="qx-input qx-mono"
            rows="8"
            spellcheck="false"
            [value]="draft.contractOutputsJson()"
            [attr.aria-invalid]="draft.isTextWrong('outputs')"
            (input)="draft.updateContract('outputs', outputs.value)"
          ></textarea>
        </label>
      </div>
    </details>
    <qx-field-error [message]="draft.contractError() ?? ''" />
  `,
  styleUrls: ['../advanced-text.css', './contract-tab.css'],
})
export class ContractTabComponent {
  /**
   * The side components inject the draft too, and need this same instance for the forms and the
   * text to agree.
   */
  protected readonly draft = inject(ContractDraft);
  /**
   * Refused text on either side opens the section, so the faulty input is visible beside the
   * error. A refused form edit does not, as it leaves no text. The signal is writable because the
   * toggle event stores the element's own state in it.
   */
  protected readonly advancedContractOpen = linkedSignal(
    () => this.draft.isTextWrong('inputs') || this.draft.isTextWrong('outputs'),
  );
}
