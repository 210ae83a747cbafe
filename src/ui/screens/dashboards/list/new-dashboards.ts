import { Injectable, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import { failureText } from '../../../services/failure-text';
import { ToastService } from '../../../services/toast';
import { DashboardRecords } from '../dashboard-records';

/** The ways in which dashboards come into the list. */
@Injectable()
export class NewDashboards {
  private readonly records = inject(DashboardRecords);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);
  private readonly isCreating = signal(false);

  async create(): Promise<void> {
    if (this.isCreating()) return;
    this.isCreating.set(true);
    try {
      const { id } = await this.records.create('New Operations Dashboard');
      await this.router.navigate(['/dashboards', id, 'edit']);
    } catch (error) {
      this.toasts.error('Could not create a dashboard', failureText(error, 'Try again.'));
    } finally {
      this.isCreating.set(false);
    }
  }
}
