/*
 * Shows one of the constant provider guides at a time and copies snippets from it to the
 * clipboard. The selected guide is the only state, and closing returns no result to the opener.
 */
import { DialogRef } from '@angular/cdk/dialog';
import { Component, inject, signal } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { copyToClipboard } from '../../../kit/small/clipboard';
import { ToastService } from '../../../services/toast';
import { PROVIDER_GUIDES, type ProviderGuide } from './provider-guides';

/** Leads through the set-up of a provider, before the user describes it as an agent. */
@Component({
  selector: 'qx-provider-guide-dialog',
  imports: [IconButtonComponent, IconComponent],
  host: { class: 'qx-dialog qx-dialog-large' },
  templateUrl: './provider-guide-dialog.html',
  styleUrl: './provider-guide-dialog.css',
})
export class ProviderGuideDialogComponent {
  private readonly dialog = inject(DialogRef);
  private readonly toasts = inject(ToastService);

  protected readonly guides = PROVIDER_GUIDES;
  /**
   * Opens on the first guide, so the order of PROVIDER_GUIDES decides what the user sees first,
   * and that list must not be empty.
   */
  protected readonly selectedProvider = signal(PROVIDER_GUIDES[0]);

  protected selectProvider(guide: ProviderGuide): void {
    this.selectedProvider.set(guide);
  }

  /**
   * The outcome is reported either way, as copying tells of failure by a false result.
   */
  protected async copyCode(text: string): Promise<void> {
    if (await copyToClipboard(text)) this.toasts.success('Copied to clipboard');
    else this.toasts.error('Could not copy to clipboard');
  }

  protected close(): void {
    this.dialog.close();
  }
}
