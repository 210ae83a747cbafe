/*
 * Brings dashboards into the list in three ways: an empty one, one written by AI, and the samples.
 * The first two end by navigating to the dashboard, the first in its editor and the second in its
 * view. Installing samples stays on the list and reports by toast what came of it.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import { AiAvailabilityService } from '../../../services/ai-availability';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { DashboardRecords } from '../dashboard-records';
import { openDashboardGenerateDialog } from '../generator/open-dashboard-generate-dialog';

/**
 * The start of the ids by which samples are recognised in the list.
 */
const SAMPLE_IDS = 'seed-demo-';
const NEW_NAME = 'New Operations Dashboard';

/** The ways in which dashboards come into the list. */
@Injectable()
export class NewDashboards {
  private readonly records = inject(DashboardRecords);
  private readonly ipc = inject(IpcClient);
  private readonly availability = inject(AiAvailabilityService);
  private readonly toasts = inject(ToastService);
  private readonly dialog = inject(Dialog);
  private readonly router = inject(Router);
  private isCreating = false;

  readonly installingSamples = signal(false);
  /**
   * Both conditions are needed: the records must not lack samples, and at least one sample has to
   * be in the list. After all samples are deleted, this is false whatever the records say.
   */
  readonly samplesInstalled = computed(
    () =>
      !this.records.lacksSamples() &&
      this.records.dashboards().some(({ id }) => id.startsWith(SAMPLE_IDS)),
  );

  async create(): Promise<void> {
    // Set before any await, so a second click during the creation does nothing.
    if (this.isCreating) return;
    this.isCreating = true;
    try {
      // An untouched dashboard from before is opened in place of a new one. With a widget added, a
      // description or another name, it no longer counts as untouched, and a new one is created.
      const { id } = this.untouched() ?? (await this.records.create(NEW_NAME));
      await this.router.navigate(['/dashboards', id, 'edit']);
    } catch (error) {
      this.toasts.error('Could not create a dashboard', failureText(error, 'Try again.'));
    } finally {
      // Also after a failure, or creating would stay blocked for as long as this service lives.
      this.isCreating = false;
    }
  }

  /** Made earlier, and left as it was: another one would only fill the list. */
  private untouched() {
    return this.records
      .dashboards()
      .find(
        ({ name, description, widgetCount, sectionCount }) =>
          name === NEW_NAME && !description && widgetCount === 0 && sectionCount === 1,
      );
  }

  async generate(): Promise<void> {
    // Without a configured AI, the dialog does not open.
    if (!(await this.availability.ensureConfigured())) return;
    const dashboard = await openDashboardGenerateDialog(this.dialog, this.ipc, this.records);
    // There is no dashboard when the user has left the dialog, and the list then stays in view.
    if (dashboard) await this.router.navigate(['/dashboards', dashboard.id]);
  }

  async installSamples(): Promise<void> {
    await this.toasts.once(
      this.installingSamples,
      'Could not install the sample dashboards',
      async () => {
        const { dashboards, connectors, failures } = await this.records.installSamples();
        const title = `Installed ${dashboards} sample dashboards`;
        if (failures.length > 0) {
          // At most two failures are named, to keep the toast short: of five, the first two
          // appear. The title gives the number installed in either case.
          const some = failures.slice(0, 2).join(' · ');
          this.toasts.warning(title, `Some parts did not install: ${some}`);
        } else {
          this.toasts.success(
            title,
            `With a sample database and ${connectors} public API connectors. API dashboards need an internet connection.`,
          );
        }
      },
    );
  }
}
