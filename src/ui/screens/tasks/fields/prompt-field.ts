import { Component, booleanAttribute, input, output, viewChild } from '@angular/core';

import type { Attachment } from '#shared/records/attachment';

import type { ApprovalMode } from '../../../kit/agent/approval-modes';
import { PromptComposerComponent } from '../../../kit/composer/prompt-composer';
import { FieldErrorComponent } from '../../../kit/small/field-error';

/** What an agent is to do, with whom and with what. */
export interface PromptParts {
  readonly prompt: string;
  /** Null leaves the choice to Orvane, here and for the model. */
  readonly providerId: string | null;
  readonly model: string | null;
  /** Null leaves it to the policy of each agent. */
  readonly approvalMode: ApprovalMode | null;
  readonly attachments: readonly Attachment[];
}

let instances = 0;

/** The prompt of a form. The form keeps its parts and takes in what changes. */
@Component({
  selector: 'qx-prompt-field',
  imports: [FieldErrorComponent, PromptComposerComponent],
  host: { class: 'qx-field' },
  template: `
    <label class="qx-label" [for]="id">{{ label() }}</label>
    <qx-prompt-composer
      [fieldId]="id"
      [placeholder]="placeholder()"
      [rows]="rows()"
      [showApprovalMode]="showApprovalMode()"
      [takesFiles]="takesFiles()"
      [value]="parts().prompt"
      [attachedFiles]="parts().attachments"
      [providerId]="parts().providerId"
      [model]="parts().model"
      [approvalMode]="parts().approvalMode ?? null"
      [invalid]="!!error()"
      (valueChange)="changed.emit({ prompt: $event })"
      (attachmentsChange)="changed.emit({ attachments: $event })"
      (providerIdChange)="changed.emit({ providerId: $event })"
      (modelChange)="changed.emit({ model: $event })"
      (approvalModeChange)="changed.emit({ approvalMode: $event })"
    />
    <qx-field-error [message]="error() ?? ''" />
    <ng-content />
  `,
})
export class PromptFieldComponent {
  readonly label = input.required<string>();
  readonly parts = input.required<
    Omit<PromptParts, 'approvalMode' | 'attachments'> & Partial<PromptParts>
  >();
  readonly error = input<string>();
  readonly placeholder = input('Describe what should be implemented...');
  readonly rows = input(4);
  readonly showApprovalMode = input(false, { transform: booleanAttribute });
  readonly takesFiles = input(true);
  readonly changed = output<Partial<PromptParts>>();

  private readonly composer = viewChild.required(PromptComposerComponent);
  protected readonly id = `qx-prompt-field-${++instances}`;

  /** The prompt as the agent gets it: with all that it refers to. */
  async expandedPrompt(): Promise<string> {
    return (await this.composer().expandedValue()).trim();
  }
}
