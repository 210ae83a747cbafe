/*
 * Checks the open dashboard, hands it to storeEdits() and keeps the result as the version known to
 * be stored. save() refuses with a toast if the source is locked or the name blank, and otherwise
 * runs under the saving signal, which bars a second save meanwhile. write() sends the draft and
 * builds the record that comes to stand in open.stored.
 */
import { Injectable, inject, signal } from '@angular/core';
import { castDraft } from 'immer';

import { IPC } from '#shared/channels';

import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { storeEdits } from '../../../services/editing/store-edits';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { DashboardRecords } from '../dashboard-records';
import type { DashboardDraft } from './layout-edits';
import { OpenDashboard } from './open-dashboard';

const LOCKED =
  'This dashboard was installed from the Marketplace with editing disabled by its publisher. Duplicate it to make changes.';

/** Stores the open dashboard. */
@Injectable()
export class DashboardSaving {
  private readonly open = inject(OpenDashboard);
  private readonly records = inject(DashboardRecords);
  private readonly ipc = inject(IpcClient);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);

  readonly saving = signal(false);
  /** A copy belongs to the user, whoever published its source. */
  readonly copy = () => this.records.duplicate(this.open.dashboard()?.id ?? '');

  /** Answers whether all that was edited until now is stored. */
  async save(): Promise<boolean> {
    const dashboard = this.open.dashboard();
    if (!dashboard || this.saving()) return false;
    if (this.open.sourceLock()?.locked) return this.refuse(LOCKED);
    if (!dashboard.name.trim()) return this.refuse('Give the dashboard a name.');
    // A failure becomes a toast under this title and yields undefined, which counts as not stored.
    const isDone = await this.toasts.once(this.saving, 'Could not save dashboard', async () => {
      const stored = await storeEdits<DashboardDraft>(this.open.editing, this.confirmations, {
        moment: this.open.editing.moment(),
        known: this.open.stored,
        read: async () =>
          castDraft(await this.ipc.invoke(IPC.dashboards.get, { id: dashboard.id })),
        write: () => this.write(dashboard),
      });
      // The user may have gone on to another dashboard during the request; its stored version must
      // not be replaced by this one.
      if (stored && this.open.dashboard()?.id === stored.id) this.open.stored = stored;
      return stored !== undefined;
    });
    return isDone ?? false;
  }

  private async write(dashboard: DashboardDraft): Promise<DashboardDraft> {
    const { id, name, category } = dashboard;
    const definition = await this.ipc.invoke(IPC.dashboards.upsert, {
      id,
      name: name.trim(),
      category,
      definition: dashboard,
    });
    // Laid over the normalized answer from the draft, so that the stored version has the same
    // links to other dashboards as the one in the editor.
    const { isDrillThroughTarget, parentDashboards, subDashboards } = dashboard;
    return castDraft({
      ...normalizeDashboard(definition),
      isDrillThroughTarget,
      parentDashboards,
      subDashboards,
    });
  }

  /**
   * The return type false lets save() hand the result straight on.
   */
  private refuse(reason: string): false {
    this.toasts.error(reason);
    return false;
  }
}
