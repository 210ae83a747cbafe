import { Directive, inject, input } from '@angular/core';

import type { DashboardWidget } from '#shared/dashboards/definition';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';

import { WidgetClicks } from './widget-clicks';

/**
 * Draws the data of one type of widget. The card around it has the title, what can be done with the
 * widget, and says what loads or has failed.
 */
@Directive()
export abstract class WidgetView {
  readonly widget = input.required<DashboardWidget>();
  /** Nothing before the first answer. */
  readonly data = input<WidgetQueryResult>();
  protected readonly clicks = inject(WidgetClicks);
}
