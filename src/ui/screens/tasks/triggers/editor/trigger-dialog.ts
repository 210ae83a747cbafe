import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IPC } from '#shared/channels';
import type { ConnectorWebhookTemplate } from '#shared/records/connector-package';
import { EMAIL_TRIGGER_PROVIDERS, type EmailTrigger } from '#shared/records/email-trigger';
import { WEBHOOK_PROVIDERS, type PublishedTrigger } from '#shared/records/webhook';
import { WEBHOOK_SERVICES } from '#shared/triggers/webhook-services';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { WorkflowStore } from '../../../../services/workflow-store';
import { MAIL_SOURCES } from '../list/trigger-row';
import { MailFiltersComponent } from './mail-filters';
import { MailboxFieldsComponent } from './mailbox-fields';
import { ReferenceFilesComponent } from './reference-files';
import {
  type TriggerForm,
  type TriggerResult,
  type TriggerSource,
  formOf,
  isMailbox,
  missingIn,
  resultOf,
} from './trigger-form';

export interface TriggerDialogData {
  /** Whether services can reach this computer. */
  readonly endpointPublic: boolean;
  /** The trigger to edit; a new one when both are missing. */
  readonly webhook?: PublishedTrigger;
  readonly email?: EmailTrigger;
  /** Fails with a sentence for the user, who then goes on with what was entered. */
  save(result: TriggerResult): Promise<unknown>;
  /** Leads to where services get access. */
  setUpAccess?(): void;
}

/** The workflow that a first trigger is for, where it is installed. */
const FIRST_CHOICE = 'seed-wf-job-apply';

/** Makes or changes a trigger of either kind. It closes with what was saved. */
@Component({
  selector: 'qx-trigger-dialog',
  imports: [
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    MailFiltersComponent,
    MailboxFieldsComponent,
    ReferenceFilesComponent,
    RouterLink,
    SelectComponent,
  ],
  host: { class: 'qx-dialog qx-dialog-large' },
  templateUrl: './trigger-dialog.html',
  styleUrl: './trigger-editor.css',
})
export class TriggerDialogComponent {
  protected readonly data = inject<TriggerDialogData>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<TriggerResult>>(DialogRef);
  private readonly ipc = inject(IpcClient);
  private readonly workflows = inject(WorkflowStore);

  protected readonly editing = Boolean(this.data.webhook ?? this.data.email);
  protected readonly form = signal(
    formOf(this.data, this.data.endpointPublic ? 'webhook:generic' : 'email:gmail'),
  );
  protected readonly isMailbox = computed(() => isMailbox(this.form()));
  protected readonly templates = signal<readonly ConnectorWebhookTemplate[]>([]);

  protected readonly isSaving = signal(false);
  protected readonly failure = signal('');
  private readonly showsMissing = signal(false);
  /** Nothing until the user has tried to save. */
  protected readonly missing = computed(() =>
    this.showsMissing() ? missingIn(this.form(), this.editing) : {},
  );
  protected readonly missingText = computed(() => {
    const items = Object.values(this.missing());
    return items.length > 0 ? `Still needed: ${items.join(', ')}.` : '';
  });

  protected readonly sources = this.sourceOptions();
  protected readonly summary = computed(() => {
    const { source } = this.form();
    const all = [
      ...WEBHOOK_PROVIDERS.map((id) => [`webhook:${id}`, WEBHOOK_SERVICES[id]] as const),
      ...EMAIL_TRIGGER_PROVIDERS.map((id) => [`email:${id}`, MAIL_SOURCES[id]] as const),
    ];
    return all.find(([key]) => key === source)?.[1].summary ?? '';
  });
  protected readonly workflowOptions = computed(() => {
    const { workflowId } = this.form();
    return this.workflows
      .workflows()
      .filter(({ id, enabled }) => enabled || id === workflowId)
      .map(({ id, name, enabled }) => ({
        value: id,
        label: enabled ? name : `${name} (disabled)`,
      }));
  });
  private readonly knowsWorkflows = signal(false);
  protected readonly hasNoWorkflow = computed(
    () => this.knowsWorkflows() && this.workflowOptions().length === 0,
  );
  protected readonly templateOptions = computed((): SelectOption<string>[] => [
    { value: '', label: 'None — configure manually' },
    ...this.templates().map(({ connectorId, connectorName, name }) => ({
      value: connectorId,
      label: `${connectorName} · ${name}`,
    })),
  ]);

  constructor() {
    void this.load();
  }

  protected set(changes: Partial<TriggerForm>): void {
    this.failure.set('');
    this.form.update((form) => ({ ...form, ...changes }));
  }

  protected chooseSource(source: TriggerSource | null): void {
    if (!source) return;
    // Only the service of the connector sends what the template says.
    this.set({ source, ...(source !== 'webhook:generic' && { template: undefined }) });
  }

  protected applyTemplate(connectorId: string | null): void {
    const template = this.templates().find((each) => each.connectorId === connectorId);
    if (!template) return this.set({ template: undefined });
    const name = this.form().name.trim() || `${template.connectorName} · ${template.name}`;
    this.set({ template, source: 'webhook:generic', name });
  }

  protected async confirm(): Promise<void> {
    if (this.isSaving()) return;
    this.showsMissing.set(true);
    if (this.missingText()) return;
    this.isSaving.set(true);
    this.failure.set('');
    try {
      const result = resultOf(this.form());
      await this.data.save(result);
      this.dialog.close(result);
    } catch (error) {
      this.failure.set(failureText(error, 'The trigger could not be saved. Try again.'));
    } finally {
      this.isSaving.set(false);
    }
  }

  protected close(): void {
    this.dialog.close();
  }

  protected setUpAccess(): void {
    this.dialog.close();
    this.data.setUpAccess?.();
  }

  private async load(): Promise<void> {
    await this.workflows
      .load()
      .then(() => this.knowsWorkflows.set(true))
      .catch(() => undefined);
    if (!this.form().workflowId) {
      const ready = this.workflows.workflows().filter(({ enabled }) => enabled);
      const first = ready.find(({ id }) => id === FIRST_CHOICE) ?? ready[0];
      this.form.update((form) => ({ ...form, workflowId: first?.id ?? '' }));
    }
    if (this.editing) return;
    this.templates.set(await this.ipc.invoke(IPC.webhook.connectorTemplates).catch(() => []));
  }

  private sourceOptions(): SelectOption<TriggerSource>[] {
    const isClosed = !this.editing && !this.data.endpointPublic;
    return [
      ...WEBHOOK_PROVIDERS.map((id) => ({
        value: `webhook:${id}` as const,
        label: WEBHOOK_SERVICES[id].label,
        group: 'Incoming webhook',
        ...(isClosed && {
          disabled: true,
          hint: 'needs delivery set up',
          hintTone: 'warn' as const,
        }),
      })),
      ...EMAIL_TRIGGER_PROVIDERS.map((id) => ({
        value: `email:${id}` as const,
        label: MAIL_SOURCES[id].label,
        group: 'Mailbox (email)',
      })),
    ];
  }
}
