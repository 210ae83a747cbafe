/*
 * Gathers the lists that the settings tabs offer: integrations, connections, workflows, apps and
 * the other dashboards. Apps and dashboards are read straight from stores that live outside this
 * class, while the other three lists are fetched into signals of its own. Until load() has run and
 * its answers are in, those three are empty.
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { DatabaseConnection } from '#shared/records/data-source';
import type { ApiIntegration } from '#shared/records/integration';
import type { WorkflowSummary } from '#shared/records/workflow';

import { AppStore } from '../../../../../services/app-store';
import { IpcClient } from '../../../../../services/ipc-client';
import { DashboardRecords } from '../../../dashboard-records';
import { WidgetDraft } from './widget-draft';

/** What a widget can read from, and what its clicks can lead to. A list that fails stays empty. */
@Injectable()
export class SettingsChoices {
  private readonly ipc = inject(IpcClient);
  private readonly appStore = inject(AppStore);
  private readonly records = inject(DashboardRecords);
  private readonly draft = inject(WidgetDraft);

  readonly integrations = signal<readonly ApiIntegration[]>([]);
  readonly connections = signal<readonly DatabaseConnection[]>([]);
  readonly workflows = signal<readonly WorkflowSummary[]>([]);

  readonly apps = this.appStore.apps;
  /**
   * Leaves out the dashboard that the widget is on, matched by id.
   */
  readonly dashboards = computed(() =>
    this.records.dashboards().filter(({ id }) => id !== this.draft.dashboard.id),
  );

  load(): void {
    const nothing = () => [];
    // The stores may be filled already, so they are asked only while empty. This also asks again
    // when there was truly nothing to list.
    if (this.apps().length === 0) this.appStore.load().catch(nothing);
    if (this.records.dashboards().length === 0) this.records.load().catch(nothing);
    const { integrations, dataSources, workflow } = IPC;
    // The catch stands before the then, so a failed call still sets the signal, with an empty
    // list.
    void this.ipc.invoke(integrations.list).catch(nothing).then(this.integrations.set);
    void this.ipc.invoke(dataSources.list).catch(nothing).then(this.connections.set);
    void this.ipc.invoke(workflow.list).catch(nothing).then(this.workflows.set);
  }
}
