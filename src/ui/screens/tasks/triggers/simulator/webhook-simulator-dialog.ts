/*
 * Lets the user pick a webhook trigger and a sample event, edit its headers and body as text, and
 * send it through the trigger. Choosing a sample fills both texts; they are parsed only when the
 * user formats or sends them, and a parsing error is kept beside its text. A body that is no JSON,
 * such as a form, is marked raw and skips the parsing. The reply becomes `result`, from which the
 * outcome line is computed, and is also told as a toast.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IPC } from '#shared/channels';
import { messageOf } from '#shared/errors';
import type { PublishedTrigger, SimulatedDelivery } from '#shared/records/webhook';
import { WEBHOOK_SERVICES } from '#shared/triggers/webhook-services';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import { CopyButtonComponent } from '../../../../kit/small/copy-button';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { ToastService } from '../../../../services/toast';
import { WorkflowStore } from '../../../../services/workflow-store';
import { formatted, presetsFor } from './event-presets';

/** Sends made-up events through a trigger, as if a service had called it. */
@Component({
  selector: 'qx-webhook-simulator-dialog',
  imports: [
    CopyButtonComponent,
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    RouterLink,
    SelectComponent,
  ],
  host: { class: 'qx-dialog qx-dialog-large' },
  templateUrl: './webhook-simulator-dialog.html',
  styleUrl: './webhook-simulator-dialog.css',
})
export class WebhookSimulatorDialogComponent {
  private readonly data = inject<{
    readonly trigger?: PublishedTrigger;
    readonly triggers?: readonly PublishedTrigger[];
  }>(DIALOG_DATA);
  private readonly dialog = inject(DialogRef);
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly workflows = inject(WorkflowStore);

  /**
   * A list wins over a single trigger, and a single trigger makes a list of one. With neither the
   * list is empty, and sending stops with a message.
   */
  private readonly triggers = this.data.triggers ?? (this.data.trigger ? [this.data.trigger] : []);
  /**
   * Starts with the trigger the dialog was opened for, then the first of the list. An empty id
   * stands for no choice.
   */
  private readonly triggerId = signal(this.data.trigger?.id ?? this.triggers[0]?.id ?? '');
  protected readonly trigger = computed(
    () => this.triggers.find(({ id }) => id === this.triggerId()) ?? this.data.trigger,
  );
  protected readonly triggerOptions = this.triggers.map(({ id, name, provider }) => ({
    value: id,
    label: name,
    hint: WEBHOOK_SERVICES[provider].label,
    hintTone: 'muted' as const,
  }));
  protected readonly workflowName = computed(() => {
    const wanted = this.trigger()?.workflowId;
    return this.workflows.workflows().find(({ id }) => id === wanted)?.name ?? wanted;
  });

  /**
   * Follows the provider of the chosen trigger. Without a trigger, or for a provider without
   * samples, all samples are offered.
   */
  private readonly presets = computed(() => presetsFor(this.trigger()?.provider));
  protected readonly presetId = signal('');
  protected readonly presetOptions = computed(() =>
    this.presets().map(({ id, label }) => ({ value: id, label })),
  );

  /**
   * The text as typed, which may be invalid JSON at any time while the user edits.
   */
  protected readonly headers = signal('');
  protected readonly headersError = signal('');
  protected readonly payload = signal('');
  protected readonly payloadError = signal('');
  /** The body goes as it stands, and need not be JSON. */
  protected readonly isRaw = signal(false);

  protected readonly isSimulating = signal(false);
  protected readonly result = signal<SimulatedDelivery | null>(null);
  protected readonly outcome = computed(() => {
    const result = this.result();
    if (!result?.ok) return 'Rejected / Error';
    // An accepted event need not start a task, so `ok` and `created` are told apart here.
    return result.created ? '200 OK — Task Created' : '200 OK — Event Ignored';
  });

  constructor() {
    this.applyPreset(this.presets()[0]?.id);
  }

  protected chooseTrigger(id: string | null): void {
    // Has to be read before the id is set, because `trigger` gives the new one right after. If
    // both triggers have the same provider, the edited event is kept.
    const before = this.trigger()?.provider;
    this.triggerId.set(id ?? '');
    // Another service would not understand the event.
    if (this.trigger()?.provider !== before) this.applyPreset(this.presets()[0]?.id);
  }

  /**
   * Replaces both texts, whatever the user has typed, and clears both errors, which belonged to
   * the old texts. An id that is not among the current samples changes nothing.
   */
  protected applyPreset(id: string | null | undefined): void {
    const preset = this.presets().find((each) => each.id === id);
    if (!preset) return;
    const { headers, body } = preset;
    this.presetId.set(preset.id);
    this.headers.set(formatted(headers));
    this.headersError.set('');
    this.payload.set(typeof body === 'string' ? body : formatted(body));
    this.payloadError.set('');
    this.isRaw.set(typeof body === 'string');
  }

  protected formatHeaders(): void {
    // Invalid text is left as typed, with the error set by readHeaders.
    const headers = this.readHeaders();
    if (headers) this.headers.set(formatted(headers));
  }

  protected formatPayload(): void {
    const payload = this.readPayload();
    // Tests the wrapper, not the value in it: `null`, `0` and `false` are valid JSON and have to
    // be formatted too.
    if (payload) this.payload.set(formatted(payload.value));
  }

  protected async sendSimulation(): Promise<void> {
    // Keeps a second click from sending the event again while the first is on its way.
    if (this.isSimulating()) return;
    const id = this.trigger()?.id;
    if (!id) {
      this.toasts.error('No Trigger Selected', 'Please select a valid webhook trigger.');
      return;
    }
    const headers = this.readHeaders();
    if (!headers) return;
    // A raw body such as "a=1&b=2" would fail as JSON. It travels in `raw`, with a null payload
    // beside it.
    const payload = this.isRaw() ? { value: null, raw: this.payload() } : this.readPayload();
    if (!payload) return;
    // Set only after every check has passed, so that none of the early returns leaves the dialog
    // busy.
    this.isSimulating.set(true);
    this.result.set(null);
    try {
      const { value, raw } = payload;
      // `raw` is compared with undefined, so an empty raw body is still sent as raw, while a JSON
      // payload goes without the field.
      const result = await this.ipc.invoke(IPC.webhook.simulate, {
        id,
        headers,
        payload: value,
        ...(raw !== undefined && { raw }),
      });
      this.result.set(result);
      this.tell(result);
    } catch (error) {
      const reason = failureText(error, 'The event could not be sent.');
      this.toasts.error('Simulation Failed', reason);
      // A failed call becomes a rejected delivery made up here, so that it is shown like a real
      // one. The 500 and the 0 ms were not measured.
      this.result.set({ ok: false, created: false, reason, statusCode: 500, latencyMs: 0 });
    } finally {
      this.isSimulating.set(false);
    }
  }

  protected close(): void {
    this.dialog.close();
  }

  private tell({ ok, created, taskName, taskId, reason }: SimulatedDelivery): void {
    // Asks for `created` first, because an accepted event that started no task is also `ok` and
    // gets a warning instead.
    if (created) {
      this.toasts.success('Simulation Succeeded', `Task "${taskName ?? taskId}" was triggered.`);
    } else if (ok) {
      this.toasts.warning(
        'Simulation Completed',
        reason || 'Webhook processed successfully, but no task was created.',
      );
    } else {
      this.toasts.error('Simulation Rejected', reason || 'Webhook simulation was rejected.');
    }
  }

  /** Undefined for what is no JSON, which the user is told. */
  private readHeaders(): Record<string, string> | undefined {
    try {
      // Empty headers are allowed and mean none. An empty payload is not: JSON.parse refuses it,
      // and the user sees the error.
      const headers = this.headers().trim() ? JSON.parse(this.headers()) : {};
      this.headersError.set('');
      return headers;
    } catch (error) {
      this.headersError.set(`Invalid JSON headers: ${messageOf(error)}`);
      return undefined;
    }
  }

  private readPayload(): { readonly value: unknown; readonly raw?: string } | undefined {
    try {
      const value: unknown = JSON.parse(this.payload());
      this.payloadError.set('');
      return { value };
    } catch (error) {
      this.payloadError.set(`Invalid JSON payload: ${messageOf(error)}`);
      return undefined;
    }
  }
}
