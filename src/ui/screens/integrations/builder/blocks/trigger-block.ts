/*
 * Edits the webhook part of the manifest, through which events at the service start workflows. The
 * base class holds the form; this class adds the editing of payload paths and the removal of the
 * whole trigger.
 */
import { Component, computed, inject } from '@angular/core';
import { produce } from 'immer';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { IconComponent } from '../../../../kit/icon/icon';
import { SelectComponent } from '../../../../kit/select/select';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import type { Change } from '../../../../services/editing/record-editing';
import type { DraftPair } from '../../editor/connector-draft';
import { PairRowsComponent } from '../../editor/pair-rows';
import {
  type WebhookForm,
  applyWebhookForm,
  hasWebhook,
  webhookToForm,
} from '../manifest/event-trigger';
import { ManifestBlock } from './manifest-block';
import { TextFieldComponent } from './text-field';

/** Lets what happens at the service start workflows. */
@Component({
  selector: 'qx-trigger-block',
  imports: [
    FieldErrorComponent,
    IconComponent,
    PairRowsComponent,
    SelectComponent,
    TextFieldComponent,
  ],
  templateUrl: './trigger-block.html',
  styleUrl: './block.css',
})
export class TriggerBlockComponent extends ManifestBlock<WebhookForm> {
  private readonly confirmations = inject(ConfirmService);

  protected readonly encodings = [
    { value: 'hex', label: 'Hex' },
    { value: 'base64', label: 'Base64' },
  ] as const;
  /**
   * Without a readable manifest this asks about an empty one.
   */
  protected readonly hasWebhook = computed(() => hasWebhook(this.manifest.parsedManifest() ?? {}));

  protected edit(): void {
    this.open(webhookToForm);
  }

  protected save(): void {
    this.apply(applyWebhookForm);
  }

  /**
   * `change` may alter the draft it gets, since `produce` makes a new array and leaves the form's
   * own untouched. With no form open, `set` ignores the result.
   */
  protected changePaths(change: Change<DraftPair[]>): void {
    const paths = this.form()?.payloadPaths ?? [];
    this.set({ payloadPaths: produce([...paths], change) });
  }

  protected async removeWebhook(): Promise<void> {
    const agreed = await this.confirmations.confirm({
      title: 'Remove this trigger?',
      message:
        'Workflows that start from this connector’s events will stop being triggered when the new version is installed.',
      confirmText: 'Remove trigger',
      danger: true,
    });
    // Passing null instead of a form takes the webhook out. `apply` returns at once unless a form
    // is open, so this works only from the open form, which closes on success.
    if (agreed) this.apply((manifestText) => applyWebhookForm(manifestText, null));
  }
}
