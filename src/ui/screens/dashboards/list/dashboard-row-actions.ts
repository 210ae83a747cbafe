/*
 * Supplies the menu of a listed dashboard and carries out its entries. Opening, editing and
 * duplicating end in a navigation, while deleting asks first. Work that may fail goes through the
 * toasts with a title of its own, so the user is told which action went wrong.
 */
import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';

import type { RecordAction, RecordActions } from '../../../kit/collection/record-actions';
import { ConfirmService } from '../../../kit/confirm/confirm';
import { ToastService } from '../../../services/toast';
import { DashboardRecords } from '../dashboard-records';
import { DashboardStore } from '../dashboard-store';
import type { ListedDashboard } from './listed-dashboard';

/** What the user can do with a dashboard of the list. */
@Injectable()
export class DashboardRowActions implements RecordActions<ListedDashboard> {
  private readonly records = inject(DashboardRecords);
  private readonly store = inject(DashboardStore);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);
  /**
   * One flag for the whole list: while a copy is being made, duplicating any other dashboard is
   * ignored too.
   */
  private isCopying = false;

  /**
   * Built per dashboard; the run functions keep its id and name from the moment the menu was made.
   */
  menuItems(dashboard: ListedDashboard): readonly RecordAction[] {
    const { id } = dashboard;
    return [
      {
        id: 'open',
        label: 'Open',
        icon: 'dashboard',
        keys: 'Enter',
        run: () => this.open(dashboard),
      },
      {
        id: 'window',
        label: 'Open in its own window',
        icon: 'external-link',
        run: () =>
          this.toasts.orTell('Could not open the window', () => this.store.openInWindow(id)),
      },
      {
        id: 'edit',
        label: 'Edit Layout',
        icon: 'edit',
        run: () => this.router.navigate(['/dashboards', id, 'edit']),
      },
      {
        id: 'duplicate',
        label: 'Duplicate Dashboard',
        icon: 'copy',
        startsGroup: true,
        run: () => this.duplicate(id),
      },
      {
        id: 'delete',
        label: 'Delete Dashboard',
        icon: 'trash',
        danger: true,
        keys: 'Delete',
        startsGroup: true,
        run: () => this.delete(dashboard),
      },
    ];
  }

  preload(): void {
    // Starts loading the code of the view without waiting for it. A later import of the same
    // module gets the one already loaded, so opening has less to wait for.
    void import('../view/dashboard-view');
  }

  async open({ id }: ListedDashboard): Promise<void> {
    await this.router.navigate(['/dashboards', id]);
  }

  /** Dashboards go one at a time. */
  removeSelected(): void {}

  private async duplicate(id: string): Promise<void> {
    // Checked and set before the first await, so two quick clicks cannot both get through and
    // leave two copies.
    if (this.isCopying) return;
    this.isCopying = true;
    await this.toasts.orTell('Could not duplicate the dashboard', async () => {
      const copy = await this.records.duplicate(id);
      // Inside the same guarded work, so a failing navigation is reported as well. The user lands
      // on the copy, not on the original.
      await this.router.navigate(['/dashboards', copy.id]);
    });
    this.isCopying = false;
  }

  private async delete({ id, name }: ListedDashboard): Promise<void> {
    const agreed = await this.confirmations.confirm({
      title: 'Delete dashboard?',
      message: `"${name}" and its widgets will be permanently deleted.`,
      confirmText: 'Delete',
      danger: true,
    });
    // Declining ends here, before anything is removed.
    if (!agreed) return;
    await this.toasts.orTell('Could not delete the dashboard', () => this.records.remove(id));
  }
}
