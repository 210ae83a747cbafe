/*
 * Carries out the action behind a click in a widget: a dialog, a move to another dashboard or
 * address, a filter on the current dashboard, or the start of a workflow. The target type picks
 * the handler, which fills the action's templates from the clicked row and the current filters
 * where it has any. Filters, refreshes and workflow starts go through the store. An action without
 * its target dashboard, address, filter key or workflow ends quietly.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';

import { resolveActionValue } from '#shared/dashboards/action-value';
import type { DashboardWidget, WidgetAction } from '#shared/dashboards/definition';
import {
  type DataRecord,
  isBlank,
  isRecord,
  recordFieldValue,
  valueText,
} from '#shared/dashboards/record-value';

import { openDialog } from '../../../kit/dialog/open-dialog';
import { ToastService } from '../../../services/toast';
import { DashboardStore } from '../dashboard-store';
import { recordTitle } from '../widgets/feed-items';
import { AppActionDialogComponent } from './app-action-dialog';
import { standsForOneValue } from './group-value';
import { RecordDialogComponent } from './record-dialog';
import type { WidgetActionEvent } from './widget-host';

/** Where the user came from, and what the next dashboard shows. Travels beside the address. */
export interface DrillThrough {
  readonly drillFilters?: DataRecord;
  /**
   * Missing after a return link, or if no dashboard was active.
   */
  readonly drillOrigin?: { readonly id: string; readonly name: string };
}

/** Does what clicks in widgets ask for. */
@Injectable()
export class WidgetActions {
  private readonly store = inject(DashboardStore);
  private readonly router = inject(Router);
  private readonly dialog = inject(Dialog);
  private readonly toasts = inject(ToastService);

  async run({ actionConfig: action, row }: WidgetActionEvent, widgetId: string): Promise<void> {
    switch (action.targetType) {
      case 'view_payload':
      case 'open_modal':
        return this.showRecord(action, row, widgetId);
      case 'open_app':
        return this.openApp(action, row, widgetId);
      case 'drill_through':
        return this.drillThrough(action, row);
      case 'open_url':
        return this.openUrl(action, row);
      case 'cross_filter':
      case 'drill_down':
        return this.crossFilter(action, row, widgetId);
      case 'run_workflow':
        return this.runWorkflow(action, row);
    }
  }

  private async showRecord(action: WidgetAction, row: DataRecord, widgetId: string): Promise<void> {
    const record = withoutCopies(row);
    // The first text that is not empty wins. The title is looked up in the full row, not in the
    // record without copies.
    const title = recordTitle(row, this.widget(widgetId)) || action.label || 'Record details';
    await openDialog(this.dialog, RecordDialogComponent, { data: { title, record } });
  }

  private async openApp(action: WidgetAction, row: DataRecord, widgetId: string): Promise<void> {
    const data = { action, row };
    // Waits until the dialog has closed. Unless it closes with true, nothing is refreshed.
    const isDone = await openDialog<true>(this.dialog, AppActionDialogComponent, { data });
    // The setting has three states: false refreshes nothing, true refreshes all widgets, and unset
    // refreshes just the one that was clicked.
    if (!isDone || action.autoRefreshOnSubmit === false) return;
    if (action.autoRefreshOnSubmit) this.store.refreshAllWidgets();
    else this.store.executeWidgetQuery(widgetId);
  }

  private async drillThrough(action: WidgetAction, row: DataRecord): Promise<void> {
    if (!action.targetDashboardId) return;
    const values = Object.entries(action.drillParameters ?? {}).map(([key, template]) => [
      key,
      this.resolve(template, row),
    ]);
    // A parameter that comes out blank sets no filter on the next dashboard: { region: 'EU',
    // owner: '' } travels as { region: 'EU' }.
    const drillFilters = Object.fromEntries(values.filter(([, value]) => !isBlank(value)));
    // On the way back, the dashboard being left must not become the place to return to.
    const shown = action.isReturnLink ? undefined : this.store.activeDashboard();
    // Angular keeps this state in the browser's history entry, which takes only data that can be
    // cloned, so it is kept to two plain fields.
    const drillOrigin = shown && { id: shown.id, name: shown.name };
    await this.router.navigate(['/dashboards', action.targetDashboardId], {
      state: { drillFilters, drillOrigin } satisfies DrillThrough,
    });
  }

  private async openUrl({ url }: WidgetAction, row: DataRecord): Promise<void> {
    if (!url) return;
    // Trimmed a second time because a resolved value can bring spaces of its own, and one at the
    // front would hide the leading slash from the test below.
    const address = valueText(this.resolveInAddress(url.trim(), row) ?? url).trim();
    // "#/dashboards/7" becomes "/dashboards/7", the form that the router takes.
    const inside = address.startsWith('#/') ? address.slice(1) : address;
    // One leading slash means a page of this app. Two begin the name of another host, so such an
    // address opens in a new tab like any full one.
    if (/^\/(?!\/)/.test(inside)) await this.router.navigateByUrl(inside);
    else window.open(address, '_blank', 'noopener,noreferrer');
  }

  private crossFilter(action: WidgetAction, row: DataRecord, widgetId: string): void {
    const key = action.targetFilterKey;
    // The row may name the field differently from the filter. Without a source field, the filter's
    // key serves for both.
    const field = action.sourceFieldKey || key;
    if (!key || !field) return;
    const chosen = recordFieldValue(row, field);
    const dashboard = this.store.activeDashboard();
    const name = dashboard?.globalFilters.find((filter) => filter.key === key)?.label || key;
    const widget = this.widget(widgetId);
    const result = this.store.widgetStates().get(widgetId)?.result;
    // A blank value or a group leaves the filter as it was, and the user is told why: a click on
    // "2027-01" in a series by month ends here. If the widget is not found, only blankness is
    // checked.
    if (isBlank(chosen) || (widget && !standsForOneValue(widget, result, field, chosen))) {
      this.toasts.info(
        `Not filtered by ${name}`,
        `${valueText(chosen) || 'This record'} stands for no single value of it.`,
      );
      return;
    }
    // A second click on the same value takes the filter off again. Texts are compared, because a
    // filter value from the address is text where the row may hold a number.
    const current = recordFieldValue(this.store.globalFilterValues(), key);
    if (valueText(current) === valueText(chosen)) {
      this.store.setGlobalFilter(key, '');
      this.toasts.info(`${name} filter cleared`);
    } else {
      this.store.setGlobalFilter(key, chosen);
      this.toasts.info(`Filtered by ${name}: ${valueText(chosen)}`);
    }
  }

  private async runWorkflow(action: WidgetAction, row: DataRecord): Promise<void> {
    const { targetWorkflowId } = action;
    if (!targetWorkflowId) return;
    // Unlike drill parameters, blank results stay in, so the workflow gets each argument that the
    // action names.
    const input = Object.fromEntries(
      Object.entries(action.workflowArguments ?? {}).map(([name, template]) => [
        name,
        this.resolve(template, row),
      ]),
    );
    const dashboard = this.store.activeDashboard();
    // "Sync" on the dashboard "Sales" gives "Sync · Sales". If the dashboard has no name, the dot
    // goes too.
    const name = [action.label || 'Dashboard action', dashboard?.name].filter(Boolean).join(' · ');
    await this.toasts.orTell('Could not start the workflow', async () => {
      // Awaited inside the function, so that the success message appears only once the start has
      // worked.
      await this.store.runWorkflow(targetWorkflowId, name, input);
      this.toasts.success(`${action.label || 'Workflow'} started`, 'Follow it on the Tasks page.');
    });
  }

  private widget(widgetId: string): DashboardWidget | undefined {
    return this.store.activeDashboard()?.widgets.find(({ id }) => id === widgetId);
  }

  private resolve(template: unknown, row: DataRecord): unknown {
    // Reads the filters anew on each call, so an action uses what is set when it runs.
    return resolveActionValue(template, { row, filter: this.store.globalFilterValues() });
  }

  /** A value within an address is text there, and no further part of it. One at its start leads it. */
  private resolveInAddress(url: string, row: DataRecord): unknown {
    // Without a reference in braces, the whole address is resolved as one value. Otherwise each
    // reference is resolved alone and put back in its place.
    return url.includes('{{')
      ? url.replaceAll(/\{\{[^{}]*\}\}/g, (reference, at: number) => {
          // The pattern has no groups, which makes the second argument the position; a group added
          // to it would shift that.
          const text = valueText(this.resolve(reference, row));
          // In "/customers/{{name}}", "A/B" becomes "A%2FB" and adds no level to the path. At
          // position 0 the same encoding would turn "/a" into "%2Fa" and spoil the address.
          return at === 0 ? text : encodeURIComponent(text);
        })
      : this.resolve(url, row);
  }
}

/** Sources add the fields of nested records under names such as "customer.name". */
const withoutCopies = (row: DataRecord): DataRecord =>
  Object.fromEntries(
    Object.entries(row).filter(([key]) => {
      // "customer.name" has the owner "customer". Without a dot, indexOf gives -1, and Math.max
      // makes that 0, as slice would otherwise cut off just the last letter and return a false
      // owner.
      const owner = key.slice(0, Math.max(0, key.indexOf('.')));
      // A dotted field goes only if its owner is in the row as a record or null. Beside customer:
      // { name: 'Ada' }, "customer.name" is dropped; alone in the row, it stays.
      return !owner || !Object.hasOwn(row, owner) || !(row[owner] === null || isRecord(row[owner]));
    }),
  );
