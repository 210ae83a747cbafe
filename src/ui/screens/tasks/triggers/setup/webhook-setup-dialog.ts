/*
 * Shows the guide for one webhook trigger and carries out what the user does there: register,
 * diagnose, store a signing secret, disconnect or test. What is typed collects in `entered`, and
 * each action leaves its answer in the single `result` signal, whether it worked or failed. Four
 * of the actions run through atService, which shares one busy flag and clears the old answer
 * first. Those that change the connection reload the trigger store before they answer, so that the
 * address and the ready state are current by then.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import {
  Component,
  type ElementRef,
  computed,
  effect,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import { IPC } from '#shared/channels';
import type { ConnectorWebhookTemplate } from '#shared/records/connector-package';
import type { PublishedTrigger, ServiceAnswer, WebhookInfo } from '#shared/records/webhook';
import { type SignatureMode, SIGNATURE_TOLERANCE } from '#shared/triggers/signature-modes';
import { WEBHOOK_SERVICES, connectorGuide } from '#shared/triggers/webhook-services';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { IconComponent } from '../../../../kit/icon/icon';
import { iconNamed } from '../../../../kit/icon/icons';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { CopyButtonComponent } from '../../../../kit/small/copy-button';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { ToastService } from '../../../../services/toast';
import { WorkflowStore } from '../../../../services/workflow-store';
import { TriggerStore } from '../trigger-store';

export interface SetupDialogData {
  /**
   * The trigger as it was when the dialog opened. The dialog follows the store's copy by its id,
   * and falls back to this one when the store does not have it.
   */
  readonly trigger: PublishedTrigger;
  readonly mode: WebhookInfo['mode'];
  /** What the connector of a fresh trigger says about the signatures of its service. */
  readonly connectorSignature?: ConnectorWebhookTemplate['signature'];
  readonly connectorName?: string;
}

/** Leads through connecting one trigger with the service that will call it. */
@Component({
  selector: 'qx-webhook-setup-dialog',
  imports: [CopyButtonComponent, IconButtonComponent, IconComponent],
  host: { class: 'qx-dialog' },
  templateUrl: './webhook-setup-dialog.html',
  styleUrl: './webhook-setup-dialog.css',
})
export class WebhookSetupDialogComponent {
  private readonly data = inject<SetupDialogData>(DIALOG_DATA);
  private readonly dialog = inject(DialogRef);
  private readonly ipc = inject(IpcClient);
  private readonly confirm = inject(ConfirmService);
  private readonly store = inject(TriggerStore);
  private readonly workflows = inject(WorkflowStore);
  private readonly toasts = inject(ToastService);

  /** As it is now: registering it can give it another address. */
  protected readonly trigger = computed(
    () => this.store.webhooks().find(({ id }) => id === this.data.trigger.id) ?? this.data.trigger,
  );
  /**
   * The signature of a connector decides, not its name: with it the guide is the connector's,
   * without it that of the provider. This is settled once, when the dialog is created.
   */
  protected readonly guide = this.data.connectorSignature
    ? connectorGuide(this.data.connectorName)
    : WEBHOOK_SERVICES[this.data.trigger.provider].guide;
  protected readonly icon = this.data.connectorSignature
    ? 'bolt'
    : iconNamed(WEBHOOK_SERVICES[this.data.trigger.provider].icon);
  protected readonly isPublic = this.data.mode !== 'local';
  protected readonly isTelegram = this.data.trigger.provider === 'telegram';
  /** Orvane can tell the service of the address by itself. */
  protected readonly isAutomatic = Boolean(this.guide.registerLabel);
  /** Deliveries have to prove who sent them. */
  protected readonly isVerified = computed(() => {
    // A secret in the URL does not count as proof of the sender, so mode url-token leaves the
    // trigger unverified even when it is configured.
    const own = this.store.health().find(({ triggerId }) => triggerId === this.id)?.signature;
    return Boolean(own?.configured && own.mode !== 'url-token');
  });
  /** Anybody who knows the address may call it, as long as nothing is to be signed. */
  protected readonly isOptional =
    this.data.trigger.provider === 'generic' && !this.data.connectorSignature;
  /** Deliveries start tasks from now on. */
  protected readonly isReady = computed(
    () => this.isOptional || (this.isAutomatic ? this.trigger().autoReconnect : this.isVerified()),
  );
  /**
   * Falls back to the id while the workflow cannot be found.
   */
  protected readonly workflowName = computed(() => {
    const { workflowId } = this.trigger();
    return this.workflows.workflows().find(({ id }) => id === workflowId)?.name ?? workflowId;
  });

  /**
   * Shared by register, diagnose, configureSecurity and disconnect. A test has its own flag, since
   * it does not go through atService.
   */
  protected readonly busy = signal(false);
  protected readonly isTesting = signal(false);
  protected readonly result = signal<ServiceAnswer | null>(null);
  /** By the keys of the guide's fields. */
  protected readonly entered = signal<Readonly<Record<string, string>>>({});

  /**
   * Undefined until the template renders an answer. The effect in the constructor reads it, and so
   * runs again once the element is there.
   */
  private readonly answer = viewChild<ElementRef<HTMLElement>>('answer');

  constructor() {
    // Below a long guide nobody would see it.
    effect(() => this.answer()?.nativeElement.scrollIntoView?.({ block: 'nearest' }));
  }

  /**
   * Makes a new record instead of changing the old one, because a signal tells its readers only
   * about a new reference.
   */
  protected enter(key: string, text: string): void {
    this.entered.update((entered) => ({ ...entered, [key]: text }));
  }

  protected register(): Promise<void> {
    return this.atService(async () => {
      const credentials = this.entered();
      // The answer is held back until the triggers are reread, so that it appears together with
      // the address that registering may have changed.
      const answer = await this.ipc.invoke(IPC.webhook.register, { id: this.id, credentials });
      await this.reread();
      return answer;
    });
  }

  /**
   * Sends the same entries as register, but does not reload the triggers afterwards.
   */
  protected diagnose(): Promise<void> {
    const credentials = this.entered();
    return this.atService(() =>
      this.ipc.invoke(IPC.webhook.diagnose, { id: this.id, credentials }),
    );
  }

  protected async configureSecurity(): Promise<void> {
    // The field must have exactly this key in the guide. A secret of nothing but spaces counts as
    // missing and is refused before any call is made.
    const secret = this.entered()['signingSecret']?.trim();
    if (!secret) {
      this.result.set({ ok: false, message: 'Enter the provider signing secret or public key.' });
      return;
    }
    await this.atService(async () => {
      await this.ipc.invoke(IPC.webhook.configureSecurity, {
        id: this.id,
        secret,
        toleranceSeconds: SIGNATURE_TOLERANCE.usual,
        ...this.signature(),
      });
      // Cleared only once the secret has been accepted. When the call fails, this line is not
      // reached and the user can correct what was typed.
      this.enter('signingSecret', '');
      await this.reread();
      return {
        ok: true,
        message:
          'Signature verification is active. Unsigned, stale, or replayed requests will be rejected.',
      };
    });
  }

  protected async disconnect(): Promise<void> {
    const isSure = await this.confirm.confirm({
      title: `Disconnect ${this.guide.label}?`,
      message:
        'Orvane forgets what you entered to connect it. The trigger stays, and you can connect it again.',
      confirmText: 'Disconnect',
    });
    // Without consent nothing is sent, and the previous answer stays on display.
    if (!isSure) return;
    await this.atService(async () => {
      await this.ipc.invoke(IPC.webhook.disconnect, { id: this.id });
      await this.reread();
      return { ok: true, message: `${this.guide.label} is disconnected.` };
    });
  }

  /** Each test starts a real task, so a second click waits for the first. */
  protected async test(): Promise<void> {
    await this.toasts.once(this.isTesting, this.tellWhy, async () => {
      const { created, taskName, reason } = await this.ipc.invoke(IPC.webhook.test, {
        id: this.id,
      });
      // The message adds its own full stop, so one at the end of the reason is cut off first: "No
      // text." would otherwise end in two. Unlike in atService, the former answer is not cleared
      // before the test runs.
      this.result.set(
        created
          ? { ok: true, message: `Test fired — task "${taskName}" created.` }
          : {
              ok: false,
              message: `Test did not create a task: ${(reason || 'no content').replace(/\.$/, '')}.`,
            },
      );
    });
  }

  protected close(): void {
    this.dialog.close();
  }

  private get id(): string {
    return this.data.trigger.id;
  }

  /**
   * Says how deliveries are signed. A connector brings its own header, prefix, encoding and
   * timestamp header; otherwise only a mode is given, the first of the provider's modes that is
   * not url-token, which isVerified would not accept.
   */
  private signature() {
    const { connectorSignature: own, trigger } = this.data;
    if (own) {
      const { headerName, prefix: signaturePrefix, encoding, timestampHeader } = own;
      const mode: SignatureMode = 'connector-hmac-sha256';
      return { mode, headerName, signaturePrefix, encoding, timestampHeader };
    }
    return { mode: WEBHOOK_SERVICES[trigger.provider].modes.find((mode) => mode !== 'url-token') };
  }

  /**
   * An arrow function, since it is handed over by itself and still has to find `this`.
   */
  private readonly tellWhy = (error: unknown) => this.result.set(failed(error));

  private async atService(work: () => Promise<ServiceAnswer>): Promise<void> {
    await this.toasts.once(this.busy, this.tellWhy, async () => {
      // An answer to the previous action would otherwise look like the answer to this one while it
      // runs.
      this.result.set(null);
      this.result.set(await work());
    });
  }

  /** What was done counts, whether or not the list can be read. */
  private async reread(): Promise<void> {
    await this.store.load().catch(() => undefined);
  }
}

/**
 * Gives an error the shape of a service answer, so that both are shown in the same place.
 */
const failed = (error: unknown): ServiceAnswer => ({
  ok: false,
  message: failureText(error, 'It did not work. Try again.'),
});
