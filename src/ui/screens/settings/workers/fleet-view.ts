/*
 * Holds the worker fleet for the settings page and sends changes to it over IPC. Each command
 * answers with a whole FleetStatus, so loads and changes both end in take(), which replaces the
 * fleet signal in one go. Besides that it keeps two drafts, pool and worker, which the editors
 * fill and the save methods send. An event from the fleet causes a quiet load, gathered over
 * REFRESH_MS. A component has to provide the service, and those below it then share its instance.
 */
import { Injectable, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { FleetStatus } from '#shared/channels/worker-fleet';
import type { InputOf } from '#shared/commands/commands';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { refreshAfter } from '../../../services/refresh-after';
import { ToastService } from '../../../services/toast';

type Pool = InputOf<typeof IPC.workerFleet.poolUpsert>;
type Worker = InputOf<typeof IPC.workerFleet.workerUpsert>;

/**
 * Has no id, which is how the editors tell a new pool from a stored one.
 */
const NEW_POOL: Pool = { name: '', maxConcurrency: 3, enabled: true };
const NEW_WORKER: Worker = {
  poolId: '',
  name: '',
  capabilities: ['general'],
  maxConcurrency: 1,
  enabled: true,
  drain: false,
};

/** The news of every lease, gathered: a busy fleet tells of dozens in a second. */
const REFRESH_MS = 250;

/** The fleet as it was told last, and the pool and worker that are being edited. */
@Injectable()
export class FleetView {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirms = inject(ConfirmService);
  private readonly state = {
    fleet: signal<FleetStatus | null>(null),
    loading: signal(true),
    busy: signal(false),
    loadError: signal(''),
    changeError: signal(''),
  };
  /** Numbers the questions: an answer never replaces a newer one. */
  private asked = 0;
  /**
   * Number of the question whose answer is on show; asked counts those that were sent.
   */
  private shown = 0;

  readonly fleet = this.state.fleet.asReadonly();
  readonly loading = this.state.loading.asReadonly();
  readonly busy = this.state.busy.asReadonly();
  readonly loadError = this.state.loadError.asReadonly();
  readonly changeError = this.state.changeError.asReadonly();
  /** With an id while a stored one is edited. News of the fleet leave them alone. */
  readonly pool = signal(NEW_POOL);
  readonly worker = signal(NEW_WORKER);

  constructor() {
    refreshAfter([IPC_EVENTS.workerFleetUpdated], REFRESH_MS, () => this.load({ quiet: true }));
    void this.load();
  }

  /**
   * The quiet kind leaves the loading flag alone, so a refresh set off by an event does not show
   * as loading.
   */
  async load({ quiet = false } = {}): Promise<void> {
    if (!quiet) this.state.loading.set(true);
    try {
      await this.take(() => this.ipc.invoke(IPC.workerFleet.status));
      this.state.loadError.set('');
      // Tried after each successful load: a worker draft begun before the fleet was known, or
      // before any pool existed, gets the first pool, while a chosen one stays.
      if (!this.worker().poolId) this.setWorker({ poolId: this.firstPool() });
    } catch (error) {
      this.state.loadError.set(failureText(error, 'The worker fleet could not be read.'));
    } finally {
      if (!quiet) this.state.loading.set(false);
    }
  }

  setPool(change: Partial<Pool>): void {
    this.pool.update((pool) => ({ ...pool, ...change }));
  }

  setWorker(change: Partial<Worker>): void {
    this.worker.update((worker) => ({ ...worker, ...change }));
  }

  resetPool(): void {
    this.pool.set(NEW_POOL);
  }

  resetWorker(): void {
    this.worker.set({ ...NEW_WORKER, poolId: this.firstPool() });
  }

  async savePool(): Promise<void> {
    // Taken before the command goes out, so typing while it runs does not change what is sent. The
    // draft is cleared only on success; after a failure the input is still there to send again.
    const pool = withNumber(this.pool());
    const save = () => this.ipc.invoke(IPC.workerFleet.poolUpsert, pool);
    if (await this.change('Worker Pool Saved', save)) this.resetPool();
  }

  async saveWorker(): Promise<void> {
    const worker = withNumber(this.worker());
    const save = () => this.ipc.invoke(IPC.workerFleet.workerUpsert, worker);
    if (await this.change('Worker Saved', save)) this.resetWorker();
  }

  async removePool({ id, name }: { readonly id: string; readonly name: string }): Promise<void> {
    const confirmed = await this.confirms.confirm({
      title: `Remove ${name}?`,
      message: 'Only empty pools without active leases can be removed.',
      confirmText: 'Remove pool',
      danger: true,
    });
    if (!confirmed) return;
    const remove = () => this.ipc.invoke(IPC.workerFleet.poolRemove, { id });
    // The draft is cleared only if it is of the removed pool, since saving it would send an id
    // that is gone. Edits to another pool stay.
    if ((await this.change('Worker Pool Removed', remove)) && this.pool().id === id) {
      this.resetPool();
    }
  }

  async removeWorker({ id, name }: { readonly id: string; readonly name: string }): Promise<void> {
    const confirmed = await this.confirms.confirm({
      title: `Remove ${name}?`,
      message:
        'The worker must have no active leases. Removing the last eligible worker will pause matching queued tasks.',
      confirmText: 'Remove worker',
      danger: true,
    });
    if (!confirmed) return;
    const remove = () => this.ipc.invoke(IPC.workerFleet.workerRemove, { id });
    if ((await this.change('Worker Removed', remove)) && this.worker().id === id) {
      this.resetWorker();
    }
  }

  private firstPool(): string {
    // Gives '' before the first load and when there are no pools, which the worker editor does not
    // let through.
    return this.fleet()?.pools[0]?.id ?? '';
  }

  /** One change at a time. Answers whether it was made. */
  private async change(title: string, send: () => Promise<FleetStatus>): Promise<boolean> {
    const tell = (error: unknown) => {
      const reason = failureText(error, 'Try again in a moment.');
      this.state.changeError.set(reason);
      this.toasts.error('Fleet Change Failed', reason);
    };
    const isDone = await this.toasts.once(this.state.busy, tell, async () => {
      this.state.changeError.set('');
      await this.take(send);
      this.toasts.success(title);
      return true;
    });
    // No answer at all counts as a change not made, so callers keep their draft.
    return isDone ?? false;
  }

  private async take(ask: () => Promise<FleetStatus>): Promise<void> {
    // The number is drawn before the wait. If load 1 is slow and change 2 answers first, shown
    // becomes 2 and the answer to 1 is dropped, since 1 < 2. If 2 fails, shown stays lower and the
    // answer to 1 is still used.
    const question = ++this.asked;
    const fleet = await ask();
    if (question < this.shown) return;
    this.shown = question;
    this.state.fleet.set(fleet);
  }
}

/** An emptied field has no number, and a command cannot carry that. */
const withNumber = <Item extends Pool | Worker>(item: Item): Item => ({
  ...item,
  maxConcurrency: item.maxConcurrency || 0,
});
