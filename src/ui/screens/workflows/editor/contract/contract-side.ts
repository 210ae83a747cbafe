/*
 * Shows one side of the contract as editable rows and passes each change on to the shared draft.
 * The component holds no copy of the fields: it reads them from the draft by the name of its side,
 * and a change comes back through the same signal. Rows are tracked by position, because the key
 * is itself being edited and may be empty or repeated while someone types. Adding and removing
 * also move the focus, after the draft has changed.
 */
import { Component, computed, inject, input } from '@angular/core';

import type { WorkflowContractField } from '#shared/workflow/definition';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { PageStateComponent } from '../../../../kit/page/page-state';
import { SelectComponent } from '../../../../kit/select/select';
import { injectRowFocus } from '../../step-editors/row-focus';
import { PanelHeadingComponent } from '../panel-heading';
import { ContractDraft, type ContractSide } from './contract-draft';

/**
 * The constant assertion keeps each entry a literal type, so a chosen option can be passed on as a
 * field's type without a cast.
 */
const FIELD_TYPES = ['string', 'number', 'boolean', 'object', 'array', 'any'] as const;

/**
 * Keyed by the same names as the sides of the contract, so a side picks its wording directly.
 */
const TEXTS = {
  inputs: {
    title: 'Inputs',
    text: 'Values this workflow expects.',
    one: 'input',
    empty: 'No inputs',
    hint: 'A parent workflow calls this one without giving it anything.',
  },
  outputs: {
    title: 'Outputs',
    text: 'Results this workflow promises.',
    one: 'output',
    empty: 'No outputs',
    hint: 'A parent workflow can count on no result of this one.',
  },
} as const;

/** What a workflow takes, or what it gives: one row for each value. */
@Component({
  selector: 'qx-contract-side',
  imports: [
    IconButtonComponent,
    IconComponent,
    PageStateComponent,
    PanelHeadingComponent,
    SelectComponent,
  ],
  host: { class: 'qx-card' },
  template: `
    <qx-panel-heading [title]="texts().title" [text]="texts().text">
      <button type="button" class="add qx-button" (click)="add()">
        <qx-icon name="plus" [size]="15" />
        Add {{ texts().one }}
      </button>
    </qx-panel-heading>
    <ul>
      @for (field of fields(); track $index) {
        <li class="row" [attr.aria-label]="field.key">
          <input
            #key
            class="qx-input"
            spellcheck="false"
            placeholder="Key"
            aria-label="Key"
            [value]="field.key"
            (input)="patch($index, 'key', key.value)"
          />
          <qx-select
            ariaLabel="Type"
            [searchable]="false"
            [options]="types"
            [value]="field.type"
            (valueChange)="$event && patch($index, 'type', $event)"
          />
          <input
            #description
            class="qx-input description"
            placeholder="Description"
            aria-label="Description"
            [value]="field.description"
            (input)="patch($index, 'description', description.value)"
          />
          <label class="qx-choice">
            <input
              #required
              type="checkbox"
              [checked]="field.required"
              (change)="patch($index, 'required', required.checked)"
            />
            Required
          </label>
          <button
            qxIconButton="trash"
            small
            [label]="'Remove ' + field.key"
            (click)="remove($index)"
          ></button>
        </li>
      } @empty {
        <li>
          <qx-page-state
            kind="empty"
            compact
            [icon]="side() === 'inputs' ? 'arrow-right' : 'check-circle'"
            [title]="texts().empty"
            [message]="texts().hint"
          />
        </li>
      }
    </ul>
  `,
  styleUrl: './contract-side.css',
})
export class ContractSideComponent {
  /**
   * A required input cannot be read before it is bound. The signals below read it lazily, so they
   * may be declared here without touching it too early.
   */
  readonly side = input.required<ContractSide>();

  private readonly focusRow = injectRowFocus();
  /**
   * Not listed in this component's own providers, so it comes from further up. Both sides must get
   * the same instance, since errors and typed input are kept together there.
   */
  protected readonly draft = inject(ContractDraft);
  protected readonly types = FIELD_TYPES.map((type) => ({ value: type, label: type }));
  protected readonly texts = computed(() => TEXTS[this.side()]);
  /**
   * The first step picks the signal for the side, the second call reads it, so the rows follow a
   * change of either.
   */
  protected readonly fields = computed(() => this.draft[this.side()]());

  protected add(): void {
    this.draft.addContractField(this.side());
    // New fields are appended, so a position beyond every index asks for the last row without
    // counting them.
    this.focusRow(Infinity);
  }

  protected remove(index: number): void {
    this.draft.removeContractField(this.side(), index);
    // After removal this index belongs to the field that followed: taking out index 1 of three
    // leaves the former index 2 there. When the last field goes, no field has this index.
    this.focusRow(index);
  }

  /**
   * The type parameter ties the value to the property, so a checkbox state cannot be sent as a
   * key.
   */
  protected patch<Name extends keyof WorkflowContractField>(
    index: number,
    name: Name,
    value: WorkflowContractField[Name],
  ): void {
    this.draft.patchContractField(this.side(), index, name, value);
  }
}
