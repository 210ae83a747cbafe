/*
 * Edits how audit events are copied to a log collector, on a draft that is separate from the
 * stored configuration. Inputs change the draft through small handlers, and save() trims it to
 * what the chosen protocol needs. The actual saving is a function handed in by the opener. Success
 * closes the dialog with the new status; a failure keeps it open with a message, so nothing typed
 * is lost.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, type WritableSignal, computed, inject, signal } from '@angular/core';

import type { AuditExportDraft, AuditExportStatus } from '#shared/governance/audit-export';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SelectComponent } from '../../../kit/select/select';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { failureText } from '../../../services/failure-text';

export interface AuditExportDialogData {
  readonly configuration: AuditExportStatus['configuration'];
  /**
   * Has to reject when saving fails: the dialog shows that as its error and stays open.
   */
  save(draft: AuditExportDraft): Promise<AuditExportStatus>;
}

const PROTOCOLS = [
  { value: 'datadog', label: 'Datadog' },
  { value: 'syslog-tls', label: 'Syslog over TLS' },
] as const;

/** What is asked for besides the address. Numbers have bounds, which the command checks too. */
const FIELDS = [
  { name: 'service', label: 'Service name' },
  { name: 'environment', label: 'Environment' },
  { name: 'batchSize', label: 'Events sent at once', from: 1, to: 100 },
  { name: 'flushIntervalSeconds', label: 'Longest wait (seconds)', from: 1, to: 300 },
] as const;

/** Sets up where audit events are copied to. It closes with how that stands then. */
@Component({
  selector: 'qx-audit-export-dialog',
  imports: [FieldErrorComponent, IconButtonComponent, SelectComponent],
  host: { class: 'qx-dialog' },
  templateUrl: './audit-export-dialog.html',
  styles: `
    .qx-dialog-body {
      display: grid;
      grid-template-columns: 1fr 1fr;
      gap: var(--qx-space-4);
    }

    .wide {
      grid-column: 1 / -1;
    }
  `,
})
export class AuditExportDialogComponent {
  private readonly data = inject<AuditExportDialogData>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<AuditExportStatus>>(DialogRef);

  protected readonly protocols = PROTOCOLS;
  protected readonly fields = FIELDS;
  /**
   * Tells only that a key is stored. The key itself is not in the configuration, so the field for
   * it starts without one.
   */
  protected readonly hasKey: boolean;
  protected readonly draft: WritableSignal<AuditExportDraft>;
  protected readonly isSyslog = computed(() => this.draft().protocol === 'syslog-tls');
  protected readonly saving = signal(false);
  protected readonly error = signal('');

  constructor() {
    // The flag is split off because it is reported and not edited, so it has no place in the
    // draft.
    const { hasApiKey, ...configuration } = this.data.configuration;
    this.hasKey = hasApiKey;
    this.draft = signal(configuration);
  }

  protected change(change: Partial<AuditExportDraft>): void {
    // Makes a new object, because a signal compares by identity and would not notice a change
    // inside the old one.
    this.draft.update((draft) => ({ ...draft, ...change }));
  }

  /** An address for one protocol is none for the other. */
  protected choose(protocol: AuditExportDraft['protocol'] | null): void {
    // Choosing the same protocol again must not wipe an address that was just typed.
    if (!protocol || protocol === this.draft().protocol) return;
    const stored = this.data.configuration;
    // With a stored syslog address, a switch to Datadog empties the field, and a switch back
    // brings the stored address, not one typed in between.
    this.change({ protocol, endpoint: stored.protocol === protocol ? stored.endpoint : '' });
  }

  protected onField(name: (typeof FIELDS)[number]['name'], field: HTMLInputElement): void {
    // The type of the input decides: text fields pass on their string, number fields a whole
    // number or undefined.
    const isNumber = field.type === 'number';
    this.change({ [name]: isNumber ? wholeOrNothing(field) : field.value });
  }

  protected onPort(field: HTMLInputElement): void {
    // 514.6 becomes 515, and an empty field becomes undefined.
    this.change({ port: wholeOrNothing(field) });
  }

  protected close(): void {
    this.dialog.close();
  }

  protected async save(): Promise<void> {
    // Ignores a second press while the first is still under way.
    if (this.saving()) return;
    this.saving.set(true);
    this.error.set('');
    try {
      // Port and key are taken out here so that only the one that fits the protocol goes back in.
      const { port, apiKey, ...draft } = this.draft();
      const status = await this.data.save({
        ...draft,
        ...(this.isSyslog() ? { port } : { apiKey: apiKey?.trim() || undefined }),
      });
      // The opener tells a save from a cancel by this value, as close() passes none.
      this.dialog.close(status);
    } catch (error) {
      this.error.set(failureText(error, 'The log collector could not be set up.'));
    } finally {
      this.saving.set(false);
    }
  }
}

/** An empty field leaves the choice to Orvane. */
const wholeOrNothing = ({ valueAsNumber }: HTMLInputElement): number | undefined =>
  Number.isNaN(valueAsNumber) ? undefined : Math.round(valueAsNumber);
