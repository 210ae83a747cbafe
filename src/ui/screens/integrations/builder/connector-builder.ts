/*
 * Holds one connector manifest while its dialog is open, and guards it against being lost. The
 * component provides the editing, drafting and release services itself, so each open dialog has
 * its own set, shared with the blocks inside it. The constructor loads the text that was handed
 * in, or the starter manifest, and reports unkept edits to UnsavedEdits until the dialog is
 * destroyed. The sentences shown to the user are computed from the signals of those services.
 * Resetting and closing both ask first when the text differs from what was last kept.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, DestroyRef, computed, inject, signal } from '@angular/core';

import { messageOf } from '#shared/errors';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { UnsavedEdits } from '../../../services/unsaved-edits';
import { shortHash } from '../../workflows/release/short-hash';
import { ActionsBlockComponent } from './blocks/actions-block';
import { AdvisoriesBlockComponent } from './blocks/advisories-block';
import { IdentityBlockComponent } from './blocks/identity-block';
import { SignInBlockComponent } from './blocks/sign-in-block';
import { SupportBlockComponent } from './blocks/support-block';
import { TextFieldComponent } from './blocks/text-field';
import { TriggerBlockComponent } from './blocks/trigger-block';
import { ManifestEditing } from './manifest-editing';
import { STARTER_MANIFEST } from './manifest/manifest-text';
import type { ConnectorBuilderData } from './open-connector-builder';
import { CertificationReportComponent } from './release/certification-report';
import { ConnectorRelease } from './release/connector-release';
import { ManifestDrafting } from './source/manifest-drafting';
import { SourcePanelComponent } from './source/source-panel';

/** Makes a connector that others can install. Closes with whether one was installed here. */
@Component({
  selector: 'qx-connector-builder',
  imports: [
    ActionsBlockComponent,
    AdvisoriesBlockComponent,
    CertificationReportComponent,
    IconButtonComponent,
    IconComponent,
    IdentityBlockComponent,
    SignInBlockComponent,
    SourcePanelComponent,
    SupportBlockComponent,
    TextFieldComponent,
    TriggerBlockComponent,
  ],
  providers: [ConnectorRelease, ManifestDrafting, ManifestEditing],
  host: { class: 'qx-dialog', 'data-asks-before-loss': '' },
  templateUrl: './connector-builder.html',
  styleUrl: './connector-builder.css',
})
export class ConnectorBuilderDialogComponent {
  private readonly dialog = inject<DialogRef<boolean>>(DialogRef);
  private readonly confirmations = inject(ConfirmService);
  protected readonly manifest = inject(ManifestEditing);
  protected readonly drafting = inject(ManifestDrafting);
  protected readonly release = inject(ConnectorRelease);

  protected readonly showRawManifest = signal(false);
  protected readonly showBaseline = signal(false);

  /** Why the text cannot be read. */
  protected readonly mistake = computed(() => {
    // The parse is run for its failure alone, and its value is dropped. Sound JSON such as "[]"
    // ends at the sentence about braces, but so does a good manifest, so the result holds only for
    // text that is not an object.
    try {
      JSON.parse(this.manifest.manifestText());
      return 'A manifest is an object in braces.';
    } catch (error) {
      return messageOf(error);
    }
  });
  protected readonly keyText = computed(() => {
    const key = this.release.keyStatus();
    if (!key) return '';
    return key.fingerprint
      ? `${key.publisher} signs with the key ${shortHash(key.fingerprint)}.`
      : `No key of ${key.publisher} can be read under this id. Signing makes one, unless one is kept already.`;
  });
  protected readonly signedText = computed(() => {
    const signed = this.release.signed();
    if (!signed) return 'Not signed yet';
    // Name and version come from the signed report, not from the text in the builder, so they stay
    // those of the signed manifest while the user types on.
    const { name, version } = signed.report.manifest;
    return this.release.isSignedOld()
      ? `${name} v${version} is signed, without the latest changes`
      : `${name} v${version} is signed`;
  });

  /** A manifest's faults, each after the path of its field. */
  protected readonly onLines = (reason: string) => reason.replace(/; (?=[\w.]+: )/g, '\n');

  constructor() {
    const { manifestText } = inject<ConnectorBuilderData | null>(DIALOG_DATA) ?? {};
    // Blank text counts as none, since "  " trims to an empty string. Opening also marks the text
    // as kept, so a fresh dialog closes without a question.
    this.manifest.open(manifestText?.trim() || STARTER_MANIFEST);
    const unsaved = computed(() =>
      this.manifest.hasUnkeptEdits() ? 'The connector builder' : undefined,
    );
    // What holdInFront returns runs on destroy, so the entry does not outlive the dialog.
    inject(DestroyRef).onDestroy(inject(UnsavedEdits).holdInFront({ unsaved }));
  }

  protected async resetStarter(): Promise<void> {
    // The question about unkept edits is asked within replace. Nothing here depends on its answer.
    await this.manifest.replace(STARTER_MANIFEST);
  }

  protected async close(): Promise<void> {
    const mayClose =
      !this.manifest.hasUnkeptEdits() ||
      (await this.confirmations.confirm({
        title: 'Close without keeping the connector?',
        message: 'It was not exported or installed since it changed. The changes will be lost.',
        confirmText: 'Close and discard',
        danger: true,
      }));
    // The result tells of any install made here, even when later edits are being discarded.
    if (mayClose) this.dialog.close(this.release.hasInstalled);
  }
}
