/*
 * Does two jobs that share no data. As soon as the dialog opens, load asks for the project's
 * capsule over IPC, and ends with either the capsule or an error text; copyCapsule then hands out
 * its JSON. The other job, runVerification, checks a pasted text with verifyCapsuleText and needs
 * neither IPC nor the loaded capsule.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, DestroyRef, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { BuildCapsule } from '#shared/projects/build-capsule';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { copyToClipboard } from '../../../../kit/small/clipboard';
import { LoaderComponent } from '../../../../kit/small/loader';
import { TabDirective, TabsDirective } from '../../../../kit/tabs/tabs';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import type { BuildCapsuleDialogData } from '../project-dialogs';
import { type CapsuleValidation, verifyCapsuleText } from './verify-capsule';

/** How long the button shows that it has copied, in milliseconds. */
const CONFIRMATION = 2000;

/** Takes a build capsule of a project, and checks one that somebody sent. */
@Component({
  selector: 'qx-build-capsule-dialog',
  imports: [IconButtonComponent, IconComponent, LoaderComponent, TabDirective, TabsDirective],
  host: { class: 'qx-dialog' },
  templateUrl: './build-capsule-dialog.html',
  styleUrl: './build-capsule-dialog.css',
})
export class BuildCapsuleDialogComponent {
  protected readonly data = inject<BuildCapsuleDialogData>(DIALOG_DATA);
  protected readonly dialog = inject(DialogRef);
  private readonly ipc = inject(IpcClient);

  protected readonly activeTab = signal<'export' | 'verify'>('export');
  protected readonly loading = signal(true);
  protected readonly loadError = signal('');
  protected readonly generatedCapsule = signal<BuildCapsule | null>(null);
  /**
   * Empty until the capsule is there. The indentation is only for reading: the check parses the
   * text first and takes the checksum of the result.
   */
  protected readonly capsuleJsonString = computed(() => {
    const capsule = this.generatedCapsule();
    return capsule ? JSON.stringify(capsule, null, 2) : '';
  });
  protected readonly copied = signal(false);
  protected readonly verifyInputText = signal('');
  protected readonly validationResult = signal<CapsuleValidation | null>(null);
  private revert: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    // Otherwise a timer could still fire after the dialog is gone.
    inject(DestroyRef).onDestroy(() => clearTimeout(this.revert));
    // Nobody waits for this promise, which is why load turns a failure into loadError itself.
    void this.load();
  }

  protected async copyCapsule(): Promise<void> {
    const text = this.capsuleJsonString();
    // Nothing is confirmed when there is no text yet or when copying did not succeed.
    if (!text || !(await copyToClipboard(text))) return;
    this.copied.set(true);
    // Each copy gets its full two seconds. Without this, a second copy after 1.5 seconds would
    // lose its confirmation 0.5 seconds later, to the first timer.
    clearTimeout(this.revert);
    this.revert = setTimeout(() => this.copied.set(false), CONFIRMATION);
  }

  protected runVerification(): void {
    // Blank input clears an earlier result, where parsing it would report invalid JSON.
    const text = this.verifyInputText().trim();
    this.validationResult.set(text ? verifyCapsuleText(text) : null);
  }

  private async load(): Promise<void> {
    const { projectId } = this.data;
    try {
      this.generatedCapsule.set(await this.ipc.invoke(IPC.project.buildCapsule, { projectId }));
    } catch (error) {
      this.loadError.set(failureText(error, 'The capsule could not be built.'));
    } finally {
      // Runs after a failure too, so the dialog doesn't go on loading beside the error.
      this.loading.set(false);
    }
  }
}
