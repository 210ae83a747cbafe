/*
 * Tries the source in the widget draft and keeps the answer in signals, each request with its own
 * busy flag and error text. Detecting fields stores them as they come, while loading columns also
 * combines their keys with the table columns saved in the draft. Both go through the same
 * discovery call, and an answer is dropped once a newer request of its kind has begun.
 */
import { Injectable, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { SchemaField } from '#shared/dashboards/query-calls';

import { failureText } from '../../../../../services/failure-text';
import { IpcClient, IpcError } from '../../../../../services/ipc-client';
import { LatestRequest } from '../../../../../services/latest-request';
import { DashboardStore } from '../../../dashboard-store';
import { needsPermission } from '../../../widget-queries';
import { type ColumnChoice, columnChoices } from './column-choices';
import { WidgetDraft } from './widget-draft';

/** What the widget's source answers when it is tried: the fields of its records. */
@Injectable()
export class SourceSample {
  private readonly ipc = inject(IpcClient);
  private readonly draft = inject(WidgetDraft);
  private readonly store = inject(DashboardStore);
  /**
   * Two trackers, so that loading columns does not make a running detection of fields outdated, or
   * the reverse.
   */
  private readonly fieldsRequest = new LatestRequest();
  private readonly columnsRequest = new LatestRequest();

  readonly fields = signal<readonly SchemaField[]>([]);
  readonly detecting = signal(false);
  readonly detectError = signal('');

  /** The columns that a table can show, in its order. */
  readonly columnChoices = signal<readonly ColumnChoice[]>([]);
  readonly loadingColumns = signal(false);
  readonly columnsError = signal('');

  async detectFields(): Promise<void> {
    const isLatest = this.fieldsRequest.begin();
    this.detecting.set(true);
    this.detectError.set('');
    try {
      const fields = await this.discover();
      // Leaves the busy flag alone too, as that now belongs to the newer request.
      if (!isLatest()) return;
      this.fields.set(fields);
      if (fields.length === 0) {
        this.detectError.set('The source answered but returned no records.');
      }
    } catch (error) {
      if (isLatest()) this.detectError.set(reasonOf(error));
    }
    if (isLatest()) this.detecting.set(false);
  }

  async loadColumns(): Promise<void> {
    const isLatest = this.columnsRequest.begin();
    this.loadingColumns.set(true);
    this.columnsError.set('');
    try {
      const fields = await this.discover();
      if (!isLatest()) return;
      // Read after the wait, so that column changes made in the meantime count.
      const saved = this.draft.display().tableColumns;
      const choices = columnChoices(
        fields.map(({ key }) => key),
        saved,
      );
      this.columnChoices.set(choices);
      // An empty answer here keeps the fields that were known before, while detectFields()
      // replaces them even with none.
      if (fields.length > 0) this.fields.set(fields);
      if (choices.length === 0) this.columnsError.set('This query returned no columns.');
    } catch (error) {
      if (isLatest()) this.columnsError.set(reasonOf(error));
    }
    if (isLatest()) this.loadingColumns.set(false);
  }

  private async discover(): Promise<readonly SchemaField[]> {
    const dataSource = this.draft.source();
    const dashboardId = this.store.activeDashboard()?.id;
    const request = { dataSource, dashboardId };
    const { fields } = await this.ipc.invoke(IPC.dashboards.discoverSchema, request);
    // An answer without a list counts as one without records.
    return fields ?? [];
  }
}

function reasonOf(error: unknown): string {
  const reason = failureText(error, 'The source did not answer.');
  // Only an IpcError has a code to check. Any other failure shows its reason without the hint
  // about permission.
  const isRefused = error instanceof IpcError && needsPermission({ errorCode: error.code });
  return isRefused ? `${reason} You can allow it on the dashboard's page.` : reason;
}
