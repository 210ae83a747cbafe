/*
 * Submits the open connector to the marketplace, makes an editable copy of it, and tracks whether
 * it is locked. All three start from the id of the stored record, so a connector that was not
 * saved yet can be neither published nor copied. The lock is read again whenever the stored record
 * changes. Answers can arrive after the user has moved on, so the lock and the copy are checked
 * against what is open by then.
 */
import { Injectable, effect, inject, signal, untracked } from '@angular/core';

import { IPC } from '#shared/channels';
import { isRecord, parseJson, plainText } from '#shared/workflow/json-value';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { MarketplaceService } from '../../../kit/marketplace/marketplace';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { ApiConnectors } from '../list/api-connectors';
import { ConnectorEditor } from './connector-editor';

/**
 * The lock, the publication lookup and both kinds of submission name the connector by its id
 * together with this type, so they must use the same one.
 */
const TYPE = 'CONNECTOR';

/** What the marketplace and the open connector have to do with each other. */
@Injectable()
export class ConnectorPublishing {
  private readonly ipc = inject(IpcClient);
  private readonly marketplace = inject(MarketplaceService);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly editor = inject(ConnectorEditor);
  private readonly connectors = inject(ApiConnectors);

  /** Its publisher lets nobody change it. */
  readonly isLocked = signal(false);
  readonly publishing = signal(false);
  readonly duplicating = signal(false);

  constructor() {
    // Reading the stored record is the one dependency. A save sets a new record and so reads the
    // lock again, even with the same id. Without untracked, signals read synchronously inside
    // readLock would also restart it.
    effect(() => {
      const id = this.editor.stored()?.id;
      untracked(() => void this.readLock(id));
    });
  }

  async publish(): Promise<void> {
    const id = this.editor.stored()?.id;
    if (!id || this.publishing()) return;
    await this.toasts.once(this.publishing, 'Not submitted', () => this.submit(id));
  }

  /** Opens an editable copy of a locked connector. */
  async duplicate(): Promise<void> {
    const id = this.editor.stored()?.id;
    if (!id || this.duplicating()) return;
    await this.toasts.once(this.duplicating, 'Failed to duplicate this connector', async () => {
      // Noted before the first wait. If another connector was opened meanwhile, the copy still
      // exists but does not push that one aside.
      const { visit } = this.editor;
      const copy = await this.ipc.invoke(IPC.integrations.duplicate, { id });
      this.toasts.success(
        'Duplicated',
        `Duplicated as "${copy.name}". You can edit this copy freely.`,
      );
      // Asks about unsaved edits first, so the user may decline and stay with the locked
      // connector.
      if (visit === this.editor.visit) await this.editor.openInstead(copy, 'basic');
      void this.connectors.load().catch(() => undefined);
    });
  }

  private async readLock(id: string | undefined): Promise<void> {
    // Cleared before asking, so the lock of the former connector does not show on the next one
    // while the answer is pending.
    this.isLocked.set(false);
    if (!id) return;
    // Without an answer it counts as free: the main process refuses what is forbidden.
    const lock = await this.marketplace.sourceLockInfo(id, TYPE).catch(() => null);
    // An answer for a connector that is no longer open is dropped. A null answer, or one without a
    // lock, leaves it free.
    if (this.editor.stored()?.id === id) this.isLocked.set(lock?.locked === true);
  }

  private async submit(resourceId: string): Promise<void> {
    const connector = await this.ipc.invoke(IPC.integrations.connectorPublishable, {
      integrationId: resourceId,
    });
    if (!connector.publishable) {
      this.toasts.info(
        'Nothing to publish yet',
        'Only a connector installed from a certified, signed manifest can be submitted. Certify this integration first.',
      );
      return;
    }
    // The manifest is passed on as the text that was received, not parsed and written again,
    // because it is the signed document. It is parsed only to read its version.
    const { name, description, manifestText: productContentJson } = connector;
    // Decides both the wording of the question and the call after it: an existing listing is
    // republished with a version, otherwise a new one is submitted.
    const published = await this.marketplace.publicationInfo(resourceId, TYPE);
    const version = versionOf(productContentJson);
    const agreed = await this.confirmations.confirm(
      published
        ? {
            title: `Publish version ${version} of ${name}?`,
            message:
              'Your signed connector is sent to Orvane for review as a new version of your existing listing. It replaces the current release only after an administrator approves it.',
            confirmText: 'Submit new version',
          }
        : {
            title: `Publish ${name} to the marketplace?`,
            message:
              'Your signed connector is sent to Orvane for review. It becomes available to others only after an administrator approves it, and your publisher key stays on this machine.',
            confirmText: 'Submit for review',
          },
    );
    // Nothing has been submitted up to this point, so declining needs no cleanup.
    if (!agreed) return;
    const item = { resourceId, type: TYPE, productContentJson } as const;
    if (published) {
      await this.marketplace.republish({ ...item, version });
      this.toasts.success(
        'Submitted for review',
        `Version ${version} will be reviewed before it replaces the current release.`,
      );
      return;
    }
    // A blank description is replaced: for a connector named Shop it becomes 'Shop connector.' A
    // republish sends neither name nor description.
    await this.marketplace.submit({
      ...item,
      name,
      description: description.trim() || `${name} connector.`,
      categoryId: null,
      price: 0,
    });
    this.toasts.success(
      'Submitted for review',
      'Orvane will review this connector before it appears in the catalog.',
    );
  }
}

/**
 * A manifest that is no record gives an empty version instead of failing on the lookup.
 */
function versionOf(manifestText: string): string {
  const manifest = parseJson(manifestText);
  return isRecord(manifest) ? plainText(manifest['version']) : '';
}
