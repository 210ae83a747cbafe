/*
 * Opens the two dialogs that concern the page as a whole. Each is imported at the moment it is
 * asked for, so its code is not loaded with the page, and the methods resolve once the dialog is
 * open, not when it closes.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject } from '@angular/core';

/** The dialogs of the page that belong to no single agent. */
@Injectable()
export class AgentDialogs {
  private readonly dialog = inject(Dialog);

  async openDefaultPolicy(): Promise<void> {
    const { DefaultAgentPolicyDialogComponent } = await import('./policy/default-policy-dialog');
    this.dialog.open(DefaultAgentPolicyDialogComponent, { ariaLabel: 'Default agent policy' });
  }

  async openGuideDialog(): Promise<void> {
    const { ProviderGuideDialogComponent } = await import('./guide/provider-guide-dialog');
    this.dialog.open(ProviderGuideDialogComponent, {
      ariaLabel: 'AI Provider Setup Guide',
      disableClose: false,
    });
  }
}
