/*
 * Opens the trigger editor, the webhook setup and the simulator through one shared CDK Dialog.
 * Each method awaits a dynamic import of its component before opening it; the imports of the data
 * types at the top are erased, so none of them loads dialog code early.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Service, inject } from '@angular/core';

import type { PublishedTrigger } from '#shared/records/webhook';

import { openDialog } from '../../../kit/dialog/open-dialog';
import type { TriggerResult } from './editor/trigger-form';
import type { TriggerDialogData } from './editor/trigger-dialog';
import type { SetupDialogData } from './setup/webhook-setup-dialog';

/** The dialogs of the triggers, each loaded when it is asked for. */
@Service()
export class TriggerDialogs {
  private readonly dialog = inject(Dialog);

  /** Resolves with what was saved, or with nothing when the user leaves the dialog. */
  async edit(data: TriggerDialogData): Promise<TriggerResult | undefined> {
    const { TriggerDialogComponent } = await import('./editor/trigger-dialog');
    // A webhook or an email in the data means that the trigger exists, so the label reads "Edit
    // trigger"; with neither it reads "New trigger".
    return openDialog(this.dialog, TriggerDialogComponent, {
      data,
      ariaLabel: data.webhook || data.email ? 'Edit trigger' : 'New trigger',
      autoFocus: '#trigger-name',
    });
  }

  /**
   * Settles without a result; a failed import rejects the promise.
   */
  async connect(data: SetupDialogData): Promise<void> {
    const { WebhookSetupDialogComponent } = await import('./setup/webhook-setup-dialog');
    await openDialog(this.dialog, WebhookSetupDialogComponent, {
      data,
      ariaLabel: `Connect ${data.trigger.name}`,
    });
  }

  async simulate(trigger: PublishedTrigger, triggers: readonly PublishedTrigger[]): Promise<void> {
    const { WebhookSimulatorDialogComponent } =
      await import('./simulator/webhook-simulator-dialog');
    await openDialog(this.dialog, WebhookSimulatorDialogComponent, {
      data: { trigger, triggers },
      ariaLabel: 'Webhook Simulator & Mock Sandbox',
      autoFocus: false,
    });
  }
}
