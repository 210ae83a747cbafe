import type { WidgetAction } from '#shared/dashboards/definition';
import type { DataRecord } from '#shared/dashboards/record-value';

/** Takes the clicks on what a widget shows. The card around the widget provides it. */
export abstract class WidgetClicks {
  /** A point of a chart, as the record that it stands for. */
  abstract point(row: DataRecord): void;
  /** A button or a record with an action of its own. */
  abstract action(action: WidgetAction, row: DataRecord): void;
}
