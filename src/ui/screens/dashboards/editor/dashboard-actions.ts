/*
 * Runs the editor's dialogs and puts their results into the open dashboard. Each action reads the
 * dashboard, remembers the current visit, waits for the dialog, and applies the result only if the
 * visit is still the same. Without that check, an answer that comes after the user has turned to
 * another dashboard would be written into the wrong one. Publishing is the exception, since it
 * changes nothing in the editor.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, Injector, afterNextRender, inject } from '@angular/core';

import { IPC } from '#shared/channels';
import { dashboardBundle } from '#shared/dashboards/dashboard-bundle';
import type { DashboardWidget } from '#shared/dashboards/definition';
import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';

import { openAiUpdateDialog } from '../../../kit/ai-questions/open-ai-dialogs';
import { openDialog } from '../../../kit/dialog/open-dialog';
import type { PublishDialogData } from '../../../kit/marketplace/publish-dialog';
import { AiAvailabilityService } from '../../../services/ai-availability';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { OpenDashboard } from './open-dashboard';
import { openWidgetSettings, openWidgetWizard } from './widget/open-widget-dialogs';

/** What the editor does in dialogs of their own. Each brings back one edit. */
@Injectable()
export class DashboardActions {
  private readonly open = inject(OpenDashboard);
  private readonly ipc = inject(IpcClient);
  private readonly availability = inject(AiAvailabilityService);
  private readonly dialog = inject(Dialog);
  private readonly toasts = inject(ToastService);
  /**
   * afterNextRender is called after an await, where no injection context is left, so it must be
   * handed an injector or it would throw.
   */
  private readonly injector = inject(Injector);

  /**
   * Without an argument the widget goes to the section that is first at the time of the call. With
   * no sections the id is undefined, and the wizard opens without a target.
   */
  async addWidget(targetSectionId = this.open.sections()[0]?.id): Promise<void> {
    const { visit } = this.open.editing;
    const widget = await openWidgetWizard(this.dialog, { targetSectionId });
    // A closed wizard brings no widget, and a changed visit means that the widget was meant for
    // another dashboard. Both leave everything as it is.
    if (!widget || visit !== this.open.editing.visit) return;
    this.open.putWidget(widget);
    // It stands at the end, where a long dashboard hides it.
    afterNextRender(
      () => {
        // Looked up only after rendering, because the tile does not exist before. It relies on the
        // added widget being the current one; if no tile is marked, nothing scrolls.
        const tile = document.querySelector('qx-widget-tile[aria-current]');
        tile?.scrollIntoView({ block: 'center' });
      },
      { injector: this.injector },
    );
  }

  /**
   * The dialog gets the widget and the whole dashboard as they are at opening. The changed widget
   * comes back as a whole and goes in through the same call as a new one.
   */
  async openSettings(widget: DashboardWidget): Promise<void> {
    const dashboard = this.open.dashboard();
    if (!dashboard) return;
    const { visit } = this.open.editing;
    const changed = await openWidgetSettings(this.dialog, { widget, dashboard });
    if (changed && visit === this.open.editing.visit) this.open.putWidget(changed);
  }

  async editFilters(): Promise<void> {
    const dashboard = this.open.dashboard();
    if (!dashboard) return;
    // Read before the import as well as the dialog, so the check below covers both waits.
    const { visit } = this.open.editing;
    const { openFiltersEditor } = await import('./filters/open-filters-editor');
    const globalFilters = await openFiltersEditor(this.dialog, dashboard.globalFilters);
    // Hands over this one field. An emptied list is still an array and thus truthy, so removing
    // the last filter is applied, while cancelling is not.
    if (globalFilters && visit === this.open.editing.visit) this.open.replace({ globalFilters });
  }

  /** The model's answer is one edit: the user looks at it, and saves it or takes it back. */
  async refineWithAi(): Promise<void> {
    const dashboard = this.open.dashboard();
    // Asks for a model first, so that nobody writes an instruction that cannot be sent.
    if (!dashboard || !(await this.availability.ensureConfigured())) return;
    const { visit } = this.open.editing;
    const refined = await openAiUpdateDialog(this.dialog, {
      title: 'AI Dashboard Refinement',
      subtitle: 'Tell AI how you want to modify this dashboard. You can take its changes back.',
      placeholder: 'e.g. Add a trend of the last 12 months, and put the table at the end.',
      examples: [
        'Add a chart of tasks by status',
        'Put the most important figures into one row at the top',
        'Group the widgets into sections by topic',
      ],
      // The prompt travels as the instruction, and the other fields of the dialog's answer go
      // along unchanged. The signal is passed on so that the dialog can abort the request.
      run: ({ prompt, ...agent }, signal) =>
        this.ipc.invoke(
          IPC.dashboards.aiRefine,
          { dashboard, instruction: prompt, ...agent },
          signal,
        ),
    });
    if (!refined || visit !== this.open.editing.visit) return;
    // Whatever the model calls it, it is the same dashboard.
    const { id, createdAt, updatedAt } = dashboard;
    // The order matters: the kept fields come after the spread and win. If the model answers with
    // id "x" for dashboard "d1", the result still has "d1", and saving does not make a second
    // dashboard.
    this.open.replace({ ...normalizeDashboard(refined), id, createdAt, updatedAt });
    this.toasts.success('Dashboard updated by AI', 'Look at the changes, then save them.');
  }

  /**
   * Bundles the dashboard as the editor holds it, edits included. Nothing comes back into the
   * editor, so no visit is compared.
   */
  async publishToMarketplace(): Promise<void> {
    const dashboard = this.open.dashboard();
    if (!dashboard) return;
    const { PublishToMarketplaceDialogComponent } =
      await import('../../../kit/marketplace/publish-dialog');
    await openDialog(this.dialog, PublishToMarketplaceDialogComponent, {
      ariaLabel: 'Publish dashboard to marketplace',
      data: {
        type: 'DASHBOARD',
        name: dashboard.name,
        description: dashboard.description,
        payloadJson: dashboardBundle(dashboard),
        resourceId: dashboard.id,
      } satisfies PublishDialogData,
    });
  }
}
