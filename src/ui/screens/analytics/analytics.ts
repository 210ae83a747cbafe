/*
 * Puts the analytics screen together: it turns the signals of AnalyticsView into cards, chart data
 * and exports. The view and the chart tooltip are provided here, so the charts inside share one
 * tooltip and each instance of the screen has its own pair. The exports read the same period,
 * figures and filtered tasks that the view holds at the moment of the click.
 */
import { Component, computed, inject } from '@angular/core';

import { localIsoDate } from '../../kit/date/calendar';
import { DatePickerComponent } from '../../kit/date/date-picker';
import { IconComponent } from '../../kit/icon/icon';
import type { IconName } from '../../kit/icon/icons';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { MomentPipe } from '../../kit/time/moment';
import { FileExports } from '../../services/file-exports';
import { AnalyticsView } from './analytics-view';
import { ChartTooltip, ChartTooltipComponent } from './charts/chart-tooltip';
import { DailyActivityComponent } from './charts/daily-activity';
import { StatusRingComponent } from './charts/status-ring';
import { SuccessRateComponent } from './charts/success-rate';
import { print } from './deliver';
import { type AnalyticsExport, toCsv, toJson, toReport } from './exports';
import { CostQualityGovernanceComponent } from './governance/cost-quality-governance';
import { ranges } from './period';
import { TaskLogComponent } from './task-log';

interface Card {
  readonly label: string;
  readonly icon: IconName;
  readonly value: number;
  /** The share of all tasks, from 0 to 1. */
  readonly rate?: number;
}

/** What the agents did in a time, how it went, and what it cost. */
@Component({
  selector: 'qx-analytics',
  imports: [
    ChartTooltipComponent,
    CostQualityGovernanceComponent,
    DailyActivityComponent,
    DatePickerComponent,
    MomentPipe,
    IconComponent,
    PageHeaderComponent,
    StatusRingComponent,
    SuccessRateComponent,
    TaskLogComponent,
  ],
  providers: [AnalyticsView, ChartTooltip],
  templateUrl: './analytics.html',
  styleUrl: './analytics.css',
})
export default class AnalyticsComponent {
  protected readonly view = inject(AnalyticsView);
  private readonly files = inject(FileExports);
  protected readonly ranges = ranges;

  /**
   * Only completed and failed carry a rate. Total and active leave it out, which differs from a
   * rate of 0.
   */
  protected readonly cards = computed((): readonly Card[] => {
    const { total, completed, failed, active, successRate, failRate } = this.view.stats();
    return [
      { label: 'Total Tasks', icon: 'tasks', value: total },
      { label: 'Completed', icon: 'check-circle', value: completed, rate: successRate },
      { label: 'Failed', icon: 'alert', value: failed, rate: failRate },
      { label: 'Active / Queued', icon: 'activity', value: active },
    ];
  });
  /**
   * Days without tasks have no rate, and SuccessRateComponent divides by the total, so they must
   * be dropped here. The line then joins the days on either side of the gap.
   */
  protected readonly successRateLine = computed(() =>
    this.view.dailyBuckets().filter(({ total }) => total > 0),
  );

  /**
   * Rounds to whole percent: 0.125 becomes 13%.
   */
  protected percent(rate: number): string {
    return `${Math.round(rate * 100)}%`;
  }

  protected exportCsv(): void {
    this.save('csv', toCsv(this.exported()));
  }

  protected exportJson(): void {
    this.save('json', toJson(this.exported(), new Date()));
  }

  /**
   * Goes to the print dialog and not through `save`, so no file name is passed along.
   */
  protected exportPdf(): void {
    print(toReport(this.exported()));
  }

  /**
   * Reads the signals anew on each call, so an export follows the current filter.
   */
  private exported(): AnalyticsExport {
    return { period: this.view.period(), stats: this.view.stats(), tasks: this.view.filtered() };
  }

  /**
   * The name has the local date of the export, not of the period, as in analytics-2027-03-10.csv.
   * The result of the save is not awaited.
   */
  private save(extension: string, text: string): void {
    void this.files.save(`analytics-${localIsoDate(new Date())}.${extension}`, text);
  }
}
