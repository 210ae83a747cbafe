/*
 * Shows in one row whether audit events are copied to a log collector, and opens the dialog that
 * sets this up. The status is read once at the start and afterwards comes from the dialog, which
 * returns it after a save. The sentence and the failure message are both computed from that one
 * signal, so setting it updates the whole row.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { AuditExportStatus } from '#shared/governance/audit-export';

import { openDialog } from '../../../kit/dialog/open-dialog';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { timeAgo } from '../../../kit/time/moment-text';
import { IpcClient } from '../../../services/ipc-client';
import { PageStatus } from '../page-status';
import { AuditExportDialogComponent, type AuditExportDialogData } from './audit-export-dialog';

/** Whether the audit trail is copied to a log collector, and how that goes. */
@Component({
  selector: 'qx-audit-export',
  imports: [FieldErrorComponent],
  template: `
    <div>
      <strong>Copy to a log collector</strong>
      <p>{{ text() }}</p>
      <qx-field-error [message]="failure()" />
    </div>
    <button type="button" class="qx-button" [attr.aria-disabled]="!status()" (click)="edit()">
      Set up…
    </button>
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--qx-space-4);
      align-items: center;
      padding: var(--qx-space-3) var(--qx-space-4);
      border-bottom: 1px solid var(--qx-border);
      font-size: var(--qx-type-control);
    }

    div {
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
    }

    strong {
      font-weight: 500;
    }

    p {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }
  `,
})
export class AuditExportComponent {
  private readonly ipc = inject(IpcClient);
  private readonly dialog = inject(Dialog);
  private readonly page = inject(PageStatus);

  /**
   * Null before the first answer and also when that request failed. The button counts as disabled
   * then.
   */
  protected readonly status = signal<AuditExportStatus | null>(null);
  protected readonly text = computed(() => describe(this.status()));
  protected readonly failure = computed(() => {
    const status = this.status();
    // An old error is of no interest once copying is off, so both conditions must hold. The empty
    // string means no message.
    if (!status?.configuration.enabled || !status.lastError) return '';
    return `The last delivery failed: ${status.lastError}`;
  });

  constructor() {
    void this.load();
  }

  private async load(): Promise<void> {
    // Without an answer, there is nothing to set up.
    this.status.set(await this.ipc.invoke(IPC.audit.exportStatus).catch(() => null));
  }

  protected async edit(): Promise<void> {
    const status = this.status();
    // Needed although the button looks disabled, because aria-disabled does not stop a click.
    if (!status) return;
    const data: AuditExportDialogData = {
      configuration: status.configuration,
      // The request is made here, but its failure goes back to the dialog, which shows it beside
      // the fields.
      save: (draft) => this.ipc.invoke(IPC.audit.exportConfigure, draft),
    };
    // Waits until the dialog is closed, however long that takes.
    const saved = await openDialog<AuditExportStatus>(this.dialog, AuditExportDialogComponent, {
      ariaLabel: 'Copy the audit trail to a log collector',
      data,
    });
    // Closing without saving gives no status, so the row and the status line stay as they are.
    if (!saved) return;
    // The saved status is already complete, so the row needs no new request.
    this.status.set(saved);
    const { enabled } = saved.configuration;
    // The message follows what was saved and not what was asked for, since enabled is read from
    // the returned configuration.
    this.page.tell(
      enabled ? 'New audit events are sent to the log collector.' : 'Audit events stay here.',
    );
  }
}

/**
 * Builds the sentence of the row from the facts that apply.
 */
function describe(status: AuditExportStatus | null): string {
  if (!status?.configuration.enabled) return 'Off. Audit events stay on this computer.';
  const { configuration, lastSuccessAt, queued, dropped } = status;
  // Facts that do not apply are false or null and fall out below. With no delivery yet, 4 queued
  // and none dropped, the text is the address followed by "4 waiting".
  const facts = [
    `New events go to ${configuration.endpoint}`,
    lastSuccessAt && `last delivery ${timeAgo(lastSuccessAt, Date.now())}`,
    queued > 0 && `${queued} waiting`,
    dropped > 0 && `${dropped} lost`,
  ];
  return `${facts.filter(Boolean).join(', ')}.`;
}
