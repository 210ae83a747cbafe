/*
 * Shows one widget in its card and connects it with the page. The page hands in the widget and the
 * state of its query, and computed values derive from these which component to show, what it
 * receives and which notices apply. Clicks come back from the inner component through the
 * WidgetClicks provider, which is this very host, and leave as one output. A download runs here
 * from reading the data to saving it.
 */
import { NgComponentOutlet, NgTemplateOutlet } from '@angular/common';
import {
  Component,
  booleanAttribute,
  computed,
  forwardRef,
  inject,
  input,
  output,
} from '@angular/core';
import { RouterLink } from '@angular/router';

import type { DashboardWidget, WidgetAction } from '#shared/dashboards/definition';
import type { DataRecord } from '#shared/dashboards/record-value';
import { isStaticWidget } from '#shared/dashboards/widget-types';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SkeletonComponent } from '../../../kit/page/skeleton';
import { ToastService } from '../../../services/toast';
import { WholeData, partRead } from '../whole-data';
import { needsConnector, needsPermission, type WidgetState } from '../widget-queries';
import { pointAction } from '../widgets/actions-of';
import { DataDownload } from '../widgets/data-download';
import { WidgetClicks } from '../widgets/widget-clicks';
import { widgetComponent } from '../widgets/widget-components';
import { widgetDataToCsv } from './widget-csv';

/** A click that means something: what it does, and the record that it was on. */
export interface WidgetActionEvent {
  /**
   * Passed on unchanged from the widget, so the receiver decides how to run it.
   */
  readonly actionConfig: WidgetAction;
  /**
   * Empty for the buttons of an action bar, which belong to no record.
   */
  readonly row: DataRecord;
}

/** They say themselves what they are. */
const TYPES_WITHOUT_HEADER = new Set(['kpi', 'progress', 'action_bar']);

/** The card around a widget: its title, what can be done with it, and what loads or has failed. */
@Component({
  selector: 'qx-widget-host',
  imports: [
    IconButtonComponent,
    IconComponent,
    NgComponentOutlet,
    NgTemplateOutlet,
    RouterLink,
    SkeletonComponent,
  ],
  providers: [{ provide: WidgetClicks, useExisting: forwardRef(() => WidgetHostComponent) }],
  host: { class: 'qx-card', role: 'group', '[attr.aria-label]': 'widget().title' },
  templateUrl: './widget-host.html',
  styleUrl: './widget-host.css',
})
export class WidgetHostComponent implements WidgetClicks {
  private readonly downloads = inject(DataDownload);
  private readonly toasts = inject(ToastService);
  private readonly wholeData = inject(WholeData);

  readonly widget = input.required<DashboardWidget>();
  readonly state = input<WidgetState>({});
  /** The large copy of a widget. */
  readonly expanded = input(false, { transform: booleanAttribute });
  /** The page says already why there is no newer data, and offers to try again. */
  readonly explained = input(false);
  /**
   * The host runs no query itself: refreshing, enlarging and allowing a source are only asked for
   * here.
   */
  readonly onRefresh = output();
  readonly onExpand = output();
  readonly onAllow = output();
  readonly onActionClick = output<WidgetActionEvent>();

  protected readonly component = computed(() => widgetComponent(this.widget().type));
  /**
   * The names of these keys must match inputs of the shown component, since NgComponentOutlet sets
   * them by name. After a failed refresh, data may still be the older result, because the state
   * keeps it beside the error.
   */
  protected readonly inputs = computed(() => ({
    widget: this.widget(),
    data: this.state().result,
  }));
  protected readonly isStatic = computed(() => isStaticWidget(this.widget().type));
  /**
   * Even a type without a header gets one once its query has failed.
   */
  protected readonly hasHeader = computed(
    () => !TYPES_WITHOUT_HEADER.has(this.widget().type) || this.hasFailed(),
  );
  /** "50 of 120", while nobody has chosen how many groups to show. */
  protected readonly shownGroups = computed(() => {
    const result = this.state().result;
    // Only a series with a known total of groups counts here. With 50 rows and a total of 120 the
    // text is "50 of 120"; a missing total or one of 0 gives an empty text.
    const total = result?.type === 'series' && result.metadata?.totalGroups;
    return total ? `${result.rows.length} of ${total.toLocaleString()}` : '';
  });
  protected readonly accent = computed(() => {
    const { colorTheme } = this.widget().displayOptions;
    return colorTheme ? `qx-tone-${colorTheme}` : null;
  });
  protected readonly hasFailed = computed(() => Boolean(this.state().error));
  protected readonly needsConnector = computed(() => needsConnector(this.state()));
  protected readonly needsPermission = computed(() => needsPermission(this.state()));

  /**
   * Takes the first action that answers to a click or a click on a row. Without one the click ends
   * here and nothing is emitted.
   */
  point(row: DataRecord): void {
    const action = pointAction(this.widget());
    if (action) this.action(action, row);
  }

  action(actionConfig: WidgetAction, row: DataRecord): void {
    this.onActionClick.emit({ actionConfig, row });
  }

  protected async downloadData(): Promise<void> {
    await this.toasts.orTell('Could not save the data', async () => {
      // Data cut off by the widget's limit is read again with a larger one; otherwise the result
      // at hand comes back as it is, without a query.
      const data = await this.wholeData.read(this.widget(), this.state().result);
      const csv = widgetDataToCsv(this.widget(), data);
      // Without rows there is no CSV, and a notice appears in place of an empty file. If records
      // are still left out, partRead gives a text such as "5,000 of 12,000" to go with the file;
      // for a series it gives undefined.
      if (csv) await this.downloads.save(this.widget().title || 'widget', csv, partRead(data));
      else {
        this.toasts.info(
          'Nothing to download yet',
          'This widget has no data for the current filters.',
        );
      }
    });
  }
}
