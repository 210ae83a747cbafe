/*
 * Connects the template of the mapping studio to a draft that holds everything being edited. The
 * component provides the draft itself, so each opened dialog has its own, and the draft closes the
 * dialog with the result. Adding and removing rules passes through this class because the focus
 * has to follow the change.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SelectComponent } from '../../../kit/select/select';
import type { SelectOption } from '../../../kit/select/select-option';
import { MomentPipe } from '../../../kit/time/moment';
import { injectRowFocus } from '../step-editors/row-focus';
import { MappingDraft } from './mapping-draft';
import { MappingPreviewComponent } from './mapping-preview';
import type { SchemaMode } from './mapping-releases';
import { MappingRuleCardComponent } from './mapping-rule-card';
import type { MappingStudioResult } from './open-mapping-studio';

/**
 * A draft falls back to "off" when the step has no known mode. Pinning a schema raises "off" to
 * "warn".
 */
const POLICIES: readonly SelectOption<SchemaMode>[] = [
  { value: 'off', label: 'Off' },
  { value: 'warn', label: 'Warn on breaking input' },
  { value: 'strict', label: 'Stop on breaking input' },
];

/** Edits everything about the mapping of a step, tries it out and keeps versions of it. */
@Component({
  selector: 'qx-data-mapping-studio',
  imports: [
    MomentPipe,
    IconButtonComponent,
    IconComponent,
    MappingPreviewComponent,
    MappingRuleCardComponent,
    SelectComponent,
  ],
  providers: [MappingDraft],
  host: { class: 'qx-dialog' },
  templateUrl: './data-mapping-studio.html',
  styleUrl: './data-mapping-studio.css',
})
export class DataMappingStudioComponent {
  protected readonly dialog = inject<DialogRef<MappingStudioResult>>(DialogRef);
  /**
   * The step as it was when the dialog opened. Edits go to the draft and don't show here.
   */
  protected readonly step = inject<WorkflowStep>(DIALOG_DATA);
  protected readonly draft = inject(MappingDraft);
  protected readonly policies = POLICIES;
  private readonly focusRow = injectRowFocus();

  protected addRule(): void {
    this.draft.addRule();
    // Infinity asks for the row at the end, which is the new one. A full draft adds nothing and
    // sets an error instead.
    this.focusRow(Infinity);
  }

  protected removeRule(index: number): void {
    this.draft.removeRule(index);
    // The next rule has moved up to this index: after removing 1 of 0, 1 and 2, the former 2 is at
    // 1.
    this.focusRow(index);
  }
}
