/*
 * Shows whether runs may be answered by e-mail, and lets the user change that with controls that
 * save at once. The status signal always holds an answer of the main process, never a guess:
 * load() fills it first, and configure() replaces it with what comes back from a change. A failed
 * load is shown in the card, while a refused change is told on the page's status line.
 */
import { Component, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IPC } from '#shared/channels';
import type { RemoteApprovalsStatus } from '#shared/channels/webhook-approvals';

import { IconComponent } from '../../../kit/icon/icon';
import { MomentPipe } from '../../../kit/time/moment';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { PageStatus } from '../page-status';

/**
 * The three fields that a user can set; the rest of the status is only reported. Being partial, it
 * lets a control send just its own field.
 */
type Change = Partial<Pick<RemoteApprovalsStatus, 'enabled' | 'windowHours' | 'forwardToChannels'>>;

/**
 * The values are hours, whatever the label says: 72 is 3 days and 168 is 7 times 24.
 */
const WINDOWS = [
  { hours: 1, label: '1 hour' },
  { hours: 8, label: '8 hours' },
  { hours: 24, label: '1 day' },
  { hours: 72, label: '3 days' },
  { hours: 168, label: '1 week' },
];

const PROMISES = [
  {
    icon: 'shield',
    text: 'Sent: the question or the approval, the run’s name, and the choices. Never files or code; secrets are removed.',
  },
  {
    icon: 'link',
    text: 'The link works once and stops working when you answer here first.',
  },
  {
    icon: 'clock',
    text: 'A request waits for you up to the time below, unless its step sets its own timeout.',
  },
] as const;

/** Lets the user answer by e-mail what runs ask. It saves itself. */
@Component({
  selector: 'qx-remote-approvals-card',
  imports: [IconComponent, MomentPipe, RouterLink],
  templateUrl: './remote-approvals-card.html',
  styleUrls: ['../settings-tab.css', './remote-approvals-card.css'],
})
export class RemoteApprovalsCardComponent {
  private readonly ipc = inject(IpcClient);
  private readonly page = inject(PageStatus);

  protected readonly windows = WINDOWS;
  protected readonly promises = PROMISES;
  /**
   * Null until the first answer has come.
   */
  protected readonly status = signal<RemoteApprovalsStatus | null>(null);
  protected readonly loadError = signal('');
  protected readonly busy = signal(false);

  constructor() {
    void this.load();
  }

  protected async load(): Promise<void> {
    // Clears the old message before a new try. If this try fails too, the last known status stays.
    this.loadError.set('');
    try {
      this.status.set(await this.ipc.invoke(IPC.webhook.remoteApprovalsStatus));
    } catch (error) {
      this.loadError.set(failureText(error, 'Remote approvals could not be read.'));
    }
  }

  /** A control changes only when its change holds. Meanwhile it keeps the focus. */
  protected async configure(click: Event, change: Change): Promise<void> {
    // Keeps the browser from ticking the box by itself. It stands before the busy check, so a
    // click that is ignored does not tick it either.
    click.preventDefault();
    if (this.busy()) return;
    this.busy.set(true);
    try {
      // The answer is the complete status after the change, so no second request is needed.
      this.status.set(await this.ipc.invoke(IPC.webhook.remoteApprovalsConfigure, change));
    } catch (error) {
      this.page.tell(failureText(error, 'Remote approvals could not be changed.'), 'error');
      // Reads the state again, since it may differ from what is shown after a refusal. It keeps
      // its own failures in loadError, and busy ends only when it is through.
      await this.load();
    } finally {
      this.busy.set(false);
    }
  }
}
