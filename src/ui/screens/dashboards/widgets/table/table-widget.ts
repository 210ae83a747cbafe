/*
 * Shows records page by page and lets the reader search, sort, export and act on them. The result
 * passes through a chain of computed signals: the records, or a full read of them in their place,
 * are searched and sorted, and then cut to one page. When a search or a sort meets a result that
 * the widget's limit has cut, an effect reads all records and stores them in a signal that feeds
 * the same chain. Until that read arrives, the loaded records stand in for it.
 */
import { Component, computed, effect, inject, signal, untracked } from '@angular/core';

import { columnReader } from '#shared/dashboards/column-reader';
import type { TableColumn, WidgetAction, ValueFormat } from '#shared/dashboards/definition';
import { humanizeFieldName } from '#shared/dashboards/field-name';
import {
  type DataRecord,
  recordFieldValue,
  recordsOf,
  valueText,
} from '#shared/dashboards/record-value';
import type { RecordsResult } from '#shared/dashboards/query-result';
import { csvOf } from '#shared/text/csv';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SearchFieldComponent } from '../../../../kit/small/search-field';
import { LatestRequest } from '../../../../services/latest-request';
import { ToastService } from '../../../../services/toast';
import { WholeData, isCutByLimit, partRead } from '../../whole-data';
import { actionsOf, buttonLook } from '../actions-of';
import { DataDownload } from '../data-download';
import { WidgetView } from '../widget-view';
import { cellAvatar, cellBadge, cellText, columnWidth } from './table-cells';
import {
  type TableSort,
  automaticColumns,
  findRows,
  nextSort,
  percentOf,
  ratioColumns,
} from './table-rows';

const PAGE_SIZE = 15;
const NUMBER_TYPES = new Set(['number', 'currency', 'percent']);
/**
 * Columns whose values go through a reader before they are shown. A column without a type counts
 * as text and is left alone.
 */
const isRead = ({ type = 'text' }: TableColumn) => type === 'date_time' || NUMBER_TYPES.has(type);

/** Records in pages, with typed cells, a search, a sort and buttons that act on a record. */
@Component({
  selector: 'qx-table-widget',
  imports: [IconButtonComponent, IconComponent, SearchFieldComponent],
  templateUrl: './table-widget.html',
  styleUrl: './table-widget.css',
})
export class TableWidgetComponent extends WidgetView {
  private readonly downloads = inject(DataDownload);
  private readonly wholeData = inject(WholeData);
  private readonly toasts = inject(ToastService);
  /**
   * Tells a running read whether a later one has begun since.
   */
  private readonly wholeRequest = new LatestRequest();

  /**
   * A template reaches just the members of its class, so the imported functions are repeated as
   * fields.
   */
  protected readonly buttonLook = buttonLook;
  protected readonly cellAvatar = cellAvatar;
  protected readonly cellBadge = cellBadge;
  protected readonly cellText = cellText;
  protected readonly columnWidth = columnWidth;
  protected readonly percentOf = percentOf;

  protected readonly search = signal('');
  protected readonly sort = signal<TableSort | undefined>(undefined);
  /**
   * What was asked for, which may lie past the last page; page holds the number that is really
   * shown.
   */
  protected readonly wantedPage = signal(1);

  private readonly records = computed(() => {
    const data = this.data();
    return data?.type === 'records' ? data : undefined;
  });
  /** Whoever searches or sorts means all records, and not only those that the widget's limit leaves. */
  private readonly needsAll = computed(
    () =>
      (this.search().trim() !== '' || this.sort() !== undefined) &&
      isCutByLimit(this.widget(), this.records()),
  );
  /**
   * Keeps its last content when the search is cleared, but is looked at just while needsAll holds.
   */
  private readonly whole = signal<RecordsResult | undefined>(undefined);
  protected readonly isReading = signal(false);
  private readonly searched = computed(() =>
    this.needsAll() ? (this.whole() ?? this.records()) : this.records(),
  );
  protected readonly rows = computed(() =>
    findRows(this.searched()?.rows ?? [], this.search(), this.sort()),
  );
  protected readonly emptyText = computed(() => {
    if (!this.search()) return 'No records for the current filters';
    if (this.isReading()) return 'Searching all records…';
    const part = partRead(this.searched());
    return part
      ? `None of the ${part} records that were read has this text`
      : 'No record has this text';
  });
  /**
   * Never below 1, so an empty table still has a page 1. With 47 rows there are 4 pages, the last
   * with 2 rows.
   */
  protected readonly totalPages = computed(() =>
    Math.max(1, Math.ceil(this.rows().length / PAGE_SIZE)),
  );
  /**
   * On page 4, a search that leaves 20 rows shows page 2. The wanted number is not changed by
   * this.
   */
  protected readonly page = computed(() => Math.min(this.wantedPage(), this.totalPages()));
  protected readonly first = computed(() => (this.page() - 1) * PAGE_SIZE);
  protected readonly pagedRows = computed(() =>
    this.rows().slice(this.first(), this.first() + PAGE_SIZE),
  );
  /** How many records there are, when the result holds only some of them. */
  protected readonly notLoaded = computed(() => {
    // Zero stands for a complete result, so the number doubles as the condition for showing it.
    const { totalRows = 0, rows = [] } = this.searched() ?? {};
    return totalRows > rows.length ? totalRows : 0;
  });
  /**
   * Judged over the loaded records and not the rows found, so that a search does not change the
   * scale of the bars.
   */
  protected readonly ratios = computed(() =>
    ratioColumns(this.records()?.rows ?? [], this.widget().displayOptions),
  );
  protected readonly rowAction = computed(() =>
    actionsOf(this.widget()).find(({ trigger }) => trigger === 'on_row_click'),
  );
  protected readonly columns = computed((): readonly TableColumn[] => {
    const { tableColumns, valueFormatting } = this.widget().displayOptions;
    const configured = recordsOf(tableColumns);
    const columns: readonly TableColumn[] =
      configured.length > 0 ? configured : automaticColumns(this.records());
    // Without any column there is nothing to put buttons beside, so they are left out too.
    if (columns.length === 0) return [];
    // Actions that a configured column already shows get no second button. The set may hold
    // undefined, from columns without an action, hence the check for an id below: without it,
    // actions that have no id would vanish.
    const shown = new Set(columns.map(({ actionConfig }) => actionConfig?.id));
    const buttons = actionsOf(this.widget())
      .filter(({ trigger, id }) => trigger === 'on_row_button' && !(id && shown.has(id)))
      .map((actionConfig, index): TableColumn => ({
        key: `__action_${actionConfig.id ?? index}`,
        type: 'action_button',
        actionConfig,
      }));
    // The added buttons skip the defaults, so they have neither a label nor an alignment of their
    // own.
    return [...columns.map((column) => withDefaults(column, valueFormatting)), ...buttons];
  });
  protected readonly fields = computed(() =>
    this.columns().filter(({ type }) => type !== 'action_button'),
  );
  /** By column, how its country writes days and numbers. */
  private readonly readers = computed(() => {
    // A reader is made from all loaded values of a column together, not from a single cell, and
    // does not change with the search.
    const rows = this.records()?.rows ?? [];
    const valuesOf = (key: string) => rows.map((row) => recordFieldValue(row, key));
    return new Map(
      this.fields()
        .filter(isRead)
        .map(({ key }) => [key, columnReader(valuesOf(key))]),
    );
  });
  /** They share the last column, which stays in sight while the others scroll. */
  protected readonly buttons = computed(() =>
    this.columns().filter(({ type }) => type === 'action_button'),
  );

  constructor() {
    super();
    // The signals read here decide when a read starts. As needsAll stays true while more letters
    // are typed, typing on does not start another read, but a new sort or a new result does. What
    // readAll reads is untracked, so it cannot trigger the effect.
    effect(() => {
      const data = this.records();
      const sort = this.sort();
      if (data && this.needsAll()) untracked(() => void this.readAll(data, sort));
    });
  }

  private async readAll(data: RecordsResult, sort: TableSort | undefined): Promise<void> {
    const isLatest = this.wholeRequest.begin();
    this.isReading.set(true);
    const result = await this.toasts.orTell('Could not read all records', () =>
      this.wholeData.read(this.widget(), data, sort && sortSpecOf(sort)),
    );
    // An answer that was overtaken is dropped. It leaves isReading alone too, because the later
    // read is still busy and will reset it.
    if (!isLatest()) return;
    // Anything but records clears the signal, and the table falls back to the records it was
    // given.
    this.whole.set(result?.type === 'records' ? result : undefined);
    this.isReading.set(false);
  }

  protected cellValue(row: DataRecord, column: TableColumn): unknown {
    const value = recordFieldValue(row, column.key);
    // For display alone: the search, the sort and the export work on the raw values.
    const read = isRead(column) ? this.readers().get(column.key) : undefined;
    return read ? read(value) : value;
  }

  protected ariaSort(key: string): 'ascending' | 'descending' | null {
    const sort = this.sort();
    if (sort?.key !== key) return null;
    return sort.direction === 'asc' ? 'ascending' : 'descending';
  }

  protected toggleSort(key: string): void {
    this.sort.update((sort) => nextSort(sort, key));
  }

  protected onRowClick(row: DataRecord): void {
    const action = this.rowAction();
    if (action) this.clicks.action(action, row);
  }

  /**
   * Stops the click from bubbling, so that a click handler on the row around the button does not
   * run the row's action as well.
   */
  protected triggerAction(event: Event, action: WidgetAction, row: DataRecord): void {
    event.stopPropagation();
    this.clicks.action(action, row);
  }

  protected async exportToCsv(): Promise<void> {
    const columns = this.fields();
    if (columns.length === 0 || this.rows().length === 0) return;
    const sort = this.sort();
    await this.toasts.orTell('Could not save the data', async () => {
      // Asks for the whole data even when nothing is searched or sorted, so the file is not
      // limited to the page or to the loaded rows.
      const data = await this.wholeData.read(
        this.widget(),
        this.records(),
        sort && sortSpecOf(sort),
      );
      // The search is applied again because the data was read anew; the file holds the same
      // selection as the table.
      const rows = data?.type === 'records' ? findRows(data.rows, this.search(), sort) : [];
      // Cells hold the plain field values, without currency signs or badges, in the order of the
      // header labels.
      const lines = rows.map((row) =>
        columns.map(({ key }) => valueText(recordFieldValue(row, key))),
      );
      const name = this.widget().title.replace(/\s+/g, '_');
      const labels = columns.map(({ label = '' }) => label);
      await this.downloads.save(`${name}_export`, csvOf([labels, ...lines]), partRead(data));
    });
  }
}

const sortSpecOf = ({ key, direction }: TableSort) => ({ field: key, direction });

/**
 * A column's own formatting wins. Number columns otherwise take the widget's format, and currency
 * columns take it just when it is a currency format too: a widget set to "percent" leaves a price
 * column as money. Percent columns get none from the widget.
 */
const withDefaults = (column: TableColumn, numbers: ValueFormat | undefined): TableColumn => ({
  ...column,
  formatting:
    column.formatting ??
    (column.type === 'number' || (column.type === 'currency' && numbers?.type === 'currency')
      ? numbers
      : undefined),
  label: column.label || (column.type === 'action_button' ? '' : humanizeFieldName(column.key)),
  align: column.align ?? (NUMBER_TYPES.has(column.type ?? '') ? 'right' : 'left'),
});
