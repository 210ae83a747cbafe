/*
 * Draws a query result as one plain table, whether it holds records or the groups of a series. The
 * template reads computed signals that all derive from the widget and data inputs, so a new result
 * or a changed widget redraws it without further calls. Columns carry their own text function,
 * which the template calls for each row. A click or Enter on a row goes through the row's action,
 * if there is one, to the click handler of the card.
 */
import { Component, computed } from '@angular/core';

import type { TableColumn } from '#shared/dashboards/definition';
import { humanizeFieldName } from '#shared/dashboards/field-name';
import { formatDateValue } from '#shared/dashboards/format-date-value';
import { formatValue } from '#shared/dashboards/format-value';
import {
  type DataRecord,
  recordFieldValue,
  recordsOf,
  valueText,
} from '#shared/dashboards/record-value';

import { actionsOf } from './actions-of';
import { WidgetView } from './widget-view';

/** More rows than anybody reads in a card make the page slow. */
const MOST_ROWS = 500;

/** The records or the groups of a result, as they are. */
@Component({
  selector: 'qx-table-widget',
  template: `
    @if (rows().length > 0) {
      <table class="qx-table">
        <thead>
          <tr>
            @for (column of columns(); track $index) {
              <th scope="col" [class.number]="column.isNumber">{{ column.label }}</th>
            }
          </tr>
        </thead>
        <tbody>
          @for (row of rows(); track $index) {
            <tr
              [class.clickable]="rowAction()"
              [attr.tabindex]="rowAction() ? 0 : null"
              (click)="open(row)"
              (keydown.enter)="open(row)"
            >
              @for (column of columns(); track $index) {
                <td [class.number]="column.isNumber">{{ column.text(row) }}</td>
              }
            </tr>
          }
        </tbody>
      </table>
      @if (total() > rows().length) {
        <p>{{ rows().length.toLocaleString() }} of {{ total().toLocaleString() }} records</p>
      }
    } @else {
      <p class="empty">No data for the current filters</p>
    }
  `,
  styles: `
    :host {
      display: block;
      min-height: 100%;
    }

    th {
      position: sticky;
      top: 0;
      background: var(--qx-surface);
      white-space: nowrap;
    }

    td {
      max-width: 24rem;
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    .number {
      font-variant-numeric: tabular-nums;
      text-align: end;
    }

    .clickable {
      cursor: pointer;
    }

    p {
      padding: var(--qx-space-2) var(--qx-space-3);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    .empty {
      padding: var(--qx-space-6) var(--qx-space-3);
      text-align: center;
    }
  `,
})
export class TableWidgetComponent extends WidgetView {
  /**
   * A single figure has no rows, so it ends in the empty text, just like a result that has not
   * come yet.
   */
  protected readonly rows = computed<readonly DataRecord[]>(() => {
    const data = this.data();
    return !data || data.type === 'scalar' ? [] : data.rows.slice(0, MOST_ROWS);
  });
  /**
   * Counted before the cut to MOST_ROWS: a series of 1,200 groups shows 500 rows and the line "500
   * of 1,200 records". For records the result itself says how many there are, which may be more
   * than it carries.
   */
  protected readonly total = computed(() => {
    const data = this.data();
    if (data?.type === 'records') return data.totalRows;
    return data?.type === 'series' ? data.rows.length : 0;
  });
  protected readonly rowAction = computed(() => {
    // A group takes either kind of click, a record just the click on a row. The first match in the
    // order of the widget's actions wins, not in the order of this list.
    const triggers =
      this.data()?.type === 'series' ? ['on_click', 'on_row_click'] : ['on_row_click'];
    return actionsOf(this.widget()).find(({ trigger = '' }) => triggers.includes(trigger));
  });
  protected readonly columns = computed(() => {
    const data = this.data();
    const format = this.widget().displayOptions.valueFormatting;
    if (data?.type === 'series') {
      // Dimensions come before metrics, and the widget's number format goes to the metrics alone.
      return [
        ...data.dimensions.map((key) => this.column({ key })),
        ...data.metrics.map((key) => this.column({ key, type: 'number', formatting: format })),
      ];
    }
    // Button columns have no cell here. When nothing else is configured, the columns of the result
    // are used instead.
    const configured = recordsOf(this.widget().displayOptions.tableColumns).filter(
      ({ type }) => type !== 'action_button',
    );
    if (configured.length > 0) return configured.map((column) => this.column(column));
    return data?.type === 'records' ? data.columns.map((key) => this.column({ key })) : [];
  });

  protected open(row: DataRecord): void {
    // The template binds clicks on rows without an action too, and those end here.
    const action = this.rowAction();
    if (action) this.clicks.action(action, row);
  }

  private column({ key, label, type, formatting }: TableColumn) {
    const isNumber = type === 'number' || type === 'currency' || type === 'percent';
    return {
      label: label || humanizeFieldName(key),
      isNumber,
      // The formatting is spread last, so a type in it wins over the type of the column. Dates are
      // handled first, since they are not numbers and would otherwise be shown as raw text.
      text: (row: DataRecord): string => {
        const value = recordFieldValue(row, key);
        if (type === 'date_time') return formatDateValue(value, formatting?.type);
        return isNumber ? formatValue(value, { type, ...formatting }) : valueText(value);
      },
    };
  }
}
