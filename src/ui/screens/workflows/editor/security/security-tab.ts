/*
 * Backs the tab where secrets of the open workflow are listed and added. The two input signals
 * hold the key and value being typed, and add passes them to WorkflowSecrets and clears them once
 * that succeeds. The other fields hand texts and helpers to the template.
 */
import { Component, inject, signal } from '@angular/core';

import { LOST_SECRET } from '#shared/records/secret';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import type { IconName } from '../../../../kit/icon/icons';
import { PageStateComponent } from '../../../../kit/page/page-state';
import { CopyButtonComponent } from '../../../../kit/small/copy-button';
import { momentText } from '../../../../kit/time/moment-text';
import { referenceTo } from '../../variables/variable-group';
import { OpenWorkflow } from '../open-workflow';
import { TabHeadingComponent } from '../tab-heading';
import { WorkflowSecrets } from './workflow-secrets';

const PROMISES: readonly (readonly [IconName, string, string])[] = [
  ['lock', 'Encrypted', 'Saved values are never displayed again.'],
  ['workflow', 'Workflow scoped', 'Other workflows cannot read these keys.'],
  ['target', 'Explicit use', 'Insert a secret token only in the step that needs it.'],
];

/** Passwords and keys that the steps of this workflow alone can use. */
@Component({
  selector: 'qx-security-tab',
  imports: [
    CopyButtonComponent,
    IconButtonComponent,
    IconComponent,
    PageStateComponent,
    TabHeadingComponent,
  ],
  templateUrl: './security-tab.html',
  styleUrl: './security-tab.css',
})
export class SecurityTabComponent {
  protected readonly open = inject(OpenWorkflow);
  protected readonly secrets = inject(WorkflowSecrets);
  protected readonly promises = PROMISES;
  protected readonly lostText = LOST_SECRET;
  protected readonly momentText = momentText;
  /**
   * Builds the text that a step uses to refer to a secret: for the key API_KEY, referenceTo
   * receives secrets.API_KEY. The value of the secret is not involved.
   */
  protected readonly tokenOf = (key: string) => referenceTo(`secrets.${key}`);
  protected readonly newSecretKey = signal('');
  protected readonly newSecretValue = signal('');

  /**
   * Both fields need more than white space. Trimming serves this check alone; add passes on the
   * text as it was typed.
   */
  protected canAdd(): boolean {
    return !!this.newSecretKey().trim() && !!this.newSecretValue().trim();
  }

  protected async add(event: Event, first: HTMLInputElement): Promise<void> {
    // Keeps the browser from submitting the form itself, which would reload the page.
    event.preventDefault();
    const isStored = await this.secrets.saveWorkflowSecret(
      this.newSecretKey(),
      this.newSecretValue(),
    );
    // Leaves the typed key and value in place, so the user can try again without entering them
    // anew.
    if (!isStored) return;
    this.newSecretKey.set('');
    this.newSecretValue.set('');
    // Puts the cursor back into the given input, ready for the next secret.
    first.focus();
  }
}
