/*
 * Turns one trigger row into the texts of its card: the workflow's name, a line of details and a
 * warning. They are computed from the row and the signals of the workflow store, so they follow
 * when either changes. A missing workflow outranks the health of a webhook in the warning, and the
 * details come from the mailbox settings or from the summary of the row.
 */
import { Component, computed, inject, input } from '@angular/core';

import type { WebhookTriggerHealth } from '#shared/records/webhook';

import { IconComponent } from '../../../../kit/icon/icon';
import { CopyButtonComponent } from '../../../../kit/small/copy-button';
import { MomentPipe } from '../../../../kit/time/moment';
import { WorkflowStore } from '../../../../services/workflow-store';
import { TriggerActions } from '../trigger-actions';
import type { MailboxRow, TriggerRow } from './trigger-row';

/** One trigger: where it listens, what it runs, and whether something is wrong. */
@Component({
  selector: 'qx-trigger-card',
  imports: [CopyButtonComponent, IconComponent, MomentPipe],
  host: { '[class.off]': '!row().enabled' },
  templateUrl: './trigger-card.html',
  styleUrl: './trigger-card.css',
})
export class TriggerCardComponent {
  protected readonly actions = inject(TriggerActions);
  private readonly workflows = inject(WorkflowStore);

  readonly row = input.required<TriggerRow>();

  private readonly workflow = computed(() => {
    const { workflowId } = this.row();
    return this.workflows.workflows().find(({ id }) => id === workflowId);
  });
  /**
   * Before the workflows are loaded, an id that is not found proves nothing, so the card shows the
   * bare id until then and no warning about a deletion.
   */
  private readonly isOrphan = computed(() => this.workflows.loaded() && !this.workflow());
  protected readonly workflowName = computed(
    () => this.workflow()?.name ?? (this.isOrphan() ? 'no workflow' : this.row().workflowId),
  );
  protected readonly details = computed(() => {
    const row = this.row();
    if (row.kind === 'email') return mailboxText(row);
    // Who has seen it work knows it.
    return row.lastTriggeredAt ? '' : row.summary;
  });
  protected readonly warning = computed(() => {
    const row = this.row();
    if (this.isOrphan()) return 'Its workflow was deleted. Edit the trigger to choose another one.';
    return row.kind === 'webhook' && row.health ? healthText(row.health) : '';
  });
}

/** What keeps a webhook from working as it should. Nothing when all is well. */
function healthText({ status, subscription, signature, deadLetterCount }: WebhookTriggerHealth) {
  if (status !== 'attention') return '';
  // The first cause found is the only one told: with 3 dead letters and no subscription, the text
  // speaks of the "3 deliveries".
  if (deadLetterCount > 0) {
    const subject = deadLetterCount === 1 ? 'One delivery' : `${deadLetterCount} deliveries`;
    return `${subject} started no task. See the delivery activity below.`;
  }
  if (subscription === 'not-configured') return 'Not connected yet.';
  return signature.configured ? '' : 'It does not check yet who calls it.';
}

function mailboxText({ email }: MailboxRow): string {
  const { folder, filterSubject, filterFrom, pollSeconds, dateTo } = email;
  // A filter that is not set leaves a falsy part, which is dropped before joining. 300 seconds
  // read "checked every 5 min"; 90 is no whole number of minutes and reads "checked every 90 s".
  const parts = [
    folder.toUpperCase() === 'INBOX' ? 'Inbox' : folder,
    filterSubject && `subject with ${filterSubject}`,
    filterFrom && `from ${filterFrom}`,
    dateTo && `until ${dateTo}`,
    `checked every ${pollSeconds % 60 === 0 ? `${pollSeconds / 60} min` : `${pollSeconds} s`}`,
  ];
  return parts.filter(Boolean).join(' · ');
}
