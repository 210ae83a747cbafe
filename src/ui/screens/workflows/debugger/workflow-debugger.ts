/*
 * Ties the debugger's dialog to its state. The component provides its own StepDebugging, so each
 * opened dialog starts afresh and shares that state with the preview inside it. The constructor
 * starts the loading and listens for Escape.
 */
import { DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';

import { StatusBadgeComponent } from '../../../kit/badge/status-badge';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { PageStateComponent } from '../../../kit/page/page-state';
import { MomentPipe } from '../../../kit/time/moment';
import { stepMeta } from '../step-catalog/step-catalog';
import { DebugPreviewComponent } from './debug-preview';
import { FIXTURE_PARTS } from './fixture-texts';
import { StepDebugging } from './step-debugging';

/** Runs single steps of a workflow, each with data that is kept for it. */
@Component({
  selector: 'qx-workflow-debugger',
  imports: [
    MomentPipe,
    DebugPreviewComponent,
    IconButtonComponent,
    IconComponent,
    PageStateComponent,
    StatusBadgeComponent,
  ],
  providers: [StepDebugging],
  host: { class: 'qx-dialog' },
  templateUrl: './workflow-debugger.html',
  styleUrl: './workflow-debugger.css',
})
export class WorkflowDebuggerComponent {
  protected readonly debugging = inject(StepDebugging);
  private readonly dialog = inject<DialogRef<void>>(DialogRef);

  protected readonly parts = FIXTURE_PARTS;
  protected readonly meta = stepMeta;

  constructor() {
    // Not awaited, since a constructor cannot wait. initialize turns its failures into the error
    // text itself.
    void this.debugging.initialize();
    // Escape must not cost the user what they typed.
    this.dialog.keydownEvents.subscribe(({ key, defaultPrevented, isComposing }) => {
      // Leaves out an Escape that something else has already handled, and one that belongs to the
      // composition of an input method.
      if (key !== 'Escape' || defaultPrevented || isComposing) return;
      // With edits, Escape does nothing. close itself does not check for them, so other callers
      // close the dialog regardless.
      if (!this.debugging.hasEdits()) this.close();
    });
  }

  protected close(): void {
    this.dialog.close();
  }
}
