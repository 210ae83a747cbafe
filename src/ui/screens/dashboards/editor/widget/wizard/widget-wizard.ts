/*
 * Holds the state of a dialog that goes through three steps: choose an API or SQL source, read its
 * fields, then confirm a widget. Leaving step 1 starts the schema discovery, whose fields decide
 * the recommended type, the preselected type and a title. Step 3 opens once that discovery has
 * ended without an error. Finishing closes the dialog with the finished widget, while cancelling
 * closes it with nothing. The choices themselves live in ApiChoice and SqlChoice, and sourceType
 * decides which of the two is asked.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { DashboardWidget, WidgetDataSource } from '#shared/dashboards/definition';
import { createDefaultWidget } from '#shared/dashboards/new-dashboard';
import type { SchemaField } from '#shared/dashboards/query-calls';
import {
  WIDGET_TYPE_CATALOGUE,
  type WidgetType,
  getDefaultWidgetQuery,
} from '#shared/dashboards/widget-types';

import { failureText } from '../../../../../services/failure-text';
import { IpcClient } from '../../../../../services/ipc-client';
import { LatestRequest } from '../../../../../services/latest-request';
import { ToastService } from '../../../../../services/toast';
import { DashboardRecords } from '../../../dashboard-records';
import type { WidgetWizardData } from '../open-widget-dialogs';
import { ApiChoice } from './api-choice';
import { SqlChoice } from './sql-choice';

/** Leads from a source over its fields to a new widget. */
@Injectable()
export class WidgetWizard {
  private readonly ipc = inject(IpcClient);
  private readonly records = inject(DashboardRecords);
  private readonly toasts = inject(ToastService);
  private readonly dialog = inject<DialogRef<DashboardWidget>>(DialogRef);
  private readonly targetSectionId = inject<WidgetWizardData>(DIALOG_DATA).targetSectionId;
  private readonly schemaRequest = new LatestRequest();
  readonly api = inject(ApiChoice);
  readonly sql = inject(SqlChoice);

  readonly step = signal<1 | 2 | 3>(1);
  readonly sourceType = signal<'api' | 'sql'>('api');
  readonly loadingSchema = signal(false);
  readonly errorMessage = signal('');
  readonly discoveredFields = signal<readonly SchemaField[]>([]);
  readonly recommendedType = signal<WidgetType>('kpi');
  /**
   * Starts equal to the recommendation after each discovery, but is held apart from it, so that
   * another choice does not change what is recommended.
   */
  readonly selectedType = signal<WidgetType>('kpi');
  readonly widgetTitle = signal('API Metric Summary');
  readonly installingSamples = signal(false);

  readonly recommendedWidgetName = computed(
    () => WIDGET_TYPE_CATALOGUE.find(({ type }) => type === this.recommendedType())?.name,
  );
  /**
   * Falls back to the id when the integration is not found or has an empty name. The text also
   * becomes part of the proposed title for API sources.
   */
  readonly activeSourceSummary = computed(() => {
    if (this.sourceType() === 'sql') return 'Custom SQL Query';
    const integration = this.api.selectedIntegration();
    return `API Connector "${integration?.name || this.api.selectedIntegrationId()}"`;
  });
  /** What is still missing before the source can be read. */
  readonly missing = computed(() => {
    // An empty text means that nothing is missing, and advanceStep relies on that.
    if (this.sourceType() === 'api') {
      return this.api.selectedEndpoint() ? '' : 'Choose a connector and an endpoint.';
    }
    if (!this.sql.selectedConnectionId()) return 'Choose a database connection.';
    return this.sql.hasQuery() ? '' : 'Write a query, or choose a table.';
  });

  load(): void {
    void this.api.loadIntegrations();
    void this.sql.loadDatabaseConnections();
  }

  advanceStep(): void {
    // The discovery is not awaited, so step 2 is there at once and shows the loading. The second
    // branch keeps step 3 closed while fields are being read or after a failure; going back and
    // forward again is then a way to retry.
    if (this.step() === 1 && !this.missing()) {
      this.step.set(2);
      void this.discoverSchema();
    } else if (this.step() === 2 && !this.loadingSchema() && !this.errorMessage()) {
      this.step.set(3);
    }
  }

  goBack(): void {
    // From 3 to 2, from 2 to 1, and 1 stays 1. Results are kept here; they are replaced when step
    // 1 is left again, which also resets the type and the title.
    this.step.update((step) => (step === 3 ? 2 : 1));
  }

  async installSamples(): Promise<void> {
    if (this.installingSamples()) return;
    this.installingSamples.set(true);
    await this.toasts.orTell('Could not install the samples', async () => {
      const { failures } = await this.records.installSamples();
      if (failures.length > 0) {
        this.toasts.warning('Some samples did not install', failures.slice(0, 2).join(' · '));
      }
      // Runs after a partial failure too, so that the sources which did install can be chosen
      // without opening the wizard again.
      await Promise.all([this.api.loadIntegrations(), this.sql.loadDatabaseConnections()]);
    });
    this.installingSamples.set(false);
  }

  finishWizard(): void {
    const type = this.selectedType();
    const title = this.widgetTitle().trim();
    const widget = createDefaultWidget(type, title, this.targetSectionId);
    // The query is proposed for the type that is selected now, which may differ from the
    // recommended one.
    const proposal = getDefaultWidgetQuery(type, this.discoveredFields());
    // Order matters: fields of the proposal win over those of the default query, and default query
    // fields that the proposal lacks stay.
    this.dialog.close({
      ...widget,
      dataSource: this.buildCurrentDataSourceConfig(),
      query: { ...widget.query, ...proposal },
    });
  }

  close(): void {
    this.dialog.close();
  }

  private buildCurrentDataSourceConfig(): WidgetDataSource {
    return this.sourceType() === 'sql' ? this.sql.dataSource() : this.api.dataSource();
  }

  private async discoverSchema(): Promise<void> {
    const isLatest = this.schemaRequest.begin();
    this.loadingSchema.set(true);
    // Cleared before the request, since an old error would keep advanceStep from reaching step 3
    // even after a good answer.
    this.errorMessage.set('');
    this.discoveredFields.set([]);
    try {
      const dataSource = this.buildCurrentDataSourceConfig();
      const { fields } = await this.ipc.invoke(IPC.dashboards.discoverSchema, { dataSource });
      // A newer discovery has begun, and the loading flag belongs to it now. Going on would
      // overwrite its fields and end its loading too early.
      if (!isLatest()) return;
      this.discoveredFields.set(fields ?? []);
      const type = recommendWidgetType(this.discoveredFields());
      this.recommendedType.set(type);
      this.selectedType.set(type);
      this.widgetTitle.set(
        this.sourceType() === 'sql' ? 'SQL Query Metrics' : `${this.activeSourceSummary()} Data`,
      );
    } catch (error) {
      if (!isLatest()) return;
      this.errorMessage.set(failureText(error, 'The source did not answer.'));
    }
    // Reached after success and after a failure of the latest request, but not by an outdated one.
    this.loadingSchema.set(false);
  }
}

/**
 * Of equally good types the first one, but a metric card only where nothing else is as good: it shows
 * one field alone. A source without fields may get some: a table shows any.
 */
export function recommendWidgetType(fields: readonly SchemaField[]): WidgetType {
  if (fields.length === 0) return 'table';
  const best = WIDGET_TYPE_CATALOGUE.map(({ type, recommendationScore }) => ({
    type,
    score: recommendationScore(fields),
  })).reduce((first, other) => {
    // With kpi, table and a third type in this order, all scoring 3, table replaces kpi because a
    // tie is enough against kpi; the third then needs more than 3 and loses. A kpi that comes
    // later with an equal score does not win either.
    const isBetter = first.type === 'kpi' ? other.score >= first.score : other.score > first.score;
    return isBetter ? other : first;
  });
  return best.type;
}
