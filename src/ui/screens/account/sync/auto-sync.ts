/*
 * Carries out the sync commands of the account card and reports how they ended. Each command goes
 * through `run`, which shares one busy signal and puts the returned status into the app's
 * `SyncStatusService`, from which this class also reads. Success messages follow only after that,
 * so the state on screen and the message agree. The two destructive commands ask the user first.
 * Apart from the commands, it announces data that arrived from another device.
 */
import { DestroyRef, Injectable, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { SyncCollectionId, SyncStatus } from '#shared/channels/sync';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { IpcClient } from '../../../services/ipc-client';
import { SyncStatusService } from '../../../services/sync-status';
import { ToastService } from '../../../services/toast';
import { CONFLICT_QUESTIONS, type ConflictSide, collectionLabel } from './sync-texts';

/** How the user's work keeps in step with their other computers, and what they can do about it. */
@Injectable()
export class AutoSync {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirm = inject(ConfirmService);
  /**
   * The status is held outside this class, so it outlives the card and is the same for other
   * readers of that service.
   */
  private readonly latest = inject(SyncStatusService);
  /**
   * Shared by the four commands, so the card needs to watch only one flag.
   */
  private readonly working = signal(false);

  /** Undefined until it is known. */
  readonly status = this.latest.status;
  readonly busy = this.working.asReadonly();

  /**
   * Listens for applied changes for as long as the provider lives.
   */
  constructor() {
    const stop = this.ipc.on(IPC_EVENTS.syncApplied, ({ isLocal }) => {
      // Changes that came from this device need no announcement.
      if (isLocal) return;
      this.toasts.success('Profile updated', 'Data from another device has been restored.');
    });
    // Without this, each visit to the page would leave a listener behind and the message would
    // appear several times.
    inject(DestroyRef).onDestroy(stop);
  }

  async setEnabled(enabled: boolean): Promise<void> {
    const isDone = await this.run('Could not change Auto Sync', () =>
      this.ipc.invoke(IPC.sync.setEnabled, { enabled }),
    );
    // A failed command has been reported under the title given above, so no success message may
    // follow.
    if (!isDone) return;
    if (enabled) {
      this.toasts.success(
        'Auto Sync is on',
        'Your profile will be kept up to date on the devices you sign in on.',
      );
    } else {
      this.toasts.success(
        'Auto Sync is off',
        'This device will stop sending and receiving changes. Nothing local was deleted.',
      );
    }
  }

  /**
   * Shows no success message: the command resolves with a status, and the label drawn from it
   * tells how the sync goes.
   */
  async syncNow(): Promise<void> {
    await this.run('Could not start a sync', () => this.ipc.invoke(IPC.sync.syncNow));
  }

  /** Has one copy of a collection replace the other, after a question. */
  async resolve(collection: SyncCollectionId, keep: ConflictSide): Promise<void> {
    const label = collectionLabel(collection);
    // `keep` picks the question for the side that survives, so its wording names the copy that
    // will be lost. Declining sends nothing.
    if (!(await this.confirm.confirm({ ...CONFLICT_QUESTIONS[keep](label), danger: true }))) return;
    const isDone = await this.run('Could not resolve the conflict', () =>
      this.ipc.invoke(IPC.sync.resolveConflict, { collection, keep }),
    );
    if (isDone) this.toasts.success('Conflict resolved', `${label} is being synchronised.`);
  }

  async forgetRemote(): Promise<void> {
    const isSure = await this.confirm.confirm({
      title: 'Remove your synced copy from Orvane?',
      message:
        'Orvane will delete the profile it stores for you. Nothing on this device is deleted, and other devices keep whatever they already have.',
      danger: true,
    });
    // Declining leaves both the remote copy and the shared status as they were.
    if (!isSure) return;
    const isDone = await this.run('Could not remove the synced copy', () =>
      this.ipc.invoke(IPC.sync.forgetRemote),
    );
    if (isDone) {
      this.toasts.success('Synced copy removed', 'Nothing on this device was deleted.');
    }
  }

  /** One command at a time. Answers whether it was done. */
  private async run(failure: string, command: () => Promise<SyncStatus>): Promise<boolean> {
    // Undefined stands for a command that gave no status, and is the sign of failure here.
    const status = await this.toasts.once(this.working, failure, command);
    // Stored only on success, so a failed command leaves the last known status on display.
    if (status) this.latest.set(status);
    return status !== undefined;
  }
}
