/*
 * Renders the composer four times: labelled and bound to signals, invalid with workflows as the
 * only mentions, narrow with a long text, and inside a dialog. In the first, files make a round
 * trip: the composer gets them through `attachedFiles`, and `attachmentsChange` writes the new
 * list back into the same signal. The dialog's content is a template of this component, so its
 * button can reach the same dialog service that opened it.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, inject, signal } from '@angular/core';

import type { Attachment } from '#shared/records/attachment';

import { PromptComposerComponent } from './prompt-composer';

/** The prompt composer in its states, for the page that shows the kit. */
@Component({
  selector: 'qx-composer-section',
  imports: [PromptComposerComponent],
  template: `
    <div class="qx-field">
      <label class="qx-label" for="gallery-prompt">Requirement / Prompt</label>
      <qx-prompt-composer
        fieldId="gallery-prompt"
        showApprovalMode
        [(value)]="prompt"
        [attachedFiles]="files()"
        (attachmentsChange)="files.set($event)"
      />
    </div>
    <qx-prompt-composer
      invalid
      [rows]="3"
      placeholder="Only workflows can be named here"
      [mentionKinds]="['workflow']"
    />
    <div class="narrow"><qx-prompt-composer showApprovalMode [value]="long" /></div>
    <button
      type="button"
      class="qx-button"
      (click)="dialog.open(inDialog, { ariaLabel: 'Continue the task' })"
    >
      In a dialog…
    </button>
    <ng-template #inDialog>
      <div class="qx-dialog">
        <div class="qx-dialog-header"><h2>Continue the task</h2></div>
        <div class="qx-dialog-body"><qx-prompt-composer showApprovalMode [rows]="5" /></div>
        <footer class="qx-dialog-footer">
          <button type="button" class="qx-button" (click)="dialog.closeAll()">Close</button>
        </footer>
      </div>
    </ng-template>
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-4);
      max-width: 46rem;
    }

    .qx-button {
      justify-self: start;
    }

    .narrow {
      max-width: 20rem;
    }
  `,
})
export class ComposerSectionComponent {
  /**
   * `closeAll` in the template closes every dialog open in this service, not just the one opened
   * here.
   */
  protected readonly dialog = inject(Dialog);
  protected readonly prompt = signal('Sort the invoices of this quarter by customer.');
  /**
   * One image with its content and one spreadsheet without: `fromWireAttachment` builds a preview
   * URL for an image that has `dataBase64`, and leaves it undefined for the other.
   */
  protected readonly files = signal<readonly Attachment[]>([
    {
      name: 'logo.svg',
      mimeType: 'image/svg+xml',
      size: 2_310,
      kind: 'image',
      dataBase64: btoa(
        '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><path fill="#14b8a6" d="M0 0h8v8H0z"/><circle cx="4" cy="4" r="2" fill="#fff"/></svg>',
      ),
      width: 640,
      height: 640,
    },
    { name: 'Invoices 2025.xlsx', mimeType: 'application/x', size: 48_000, kind: 'spreadsheet' },
  ]);
  /**
   * 37 characters, 290 times: 10,730 in all. It is bound one way, so edits in that composer don't
   * come back here.
   */
  protected readonly long = 'Compare the figures of every branch. '.repeat(290);
}
