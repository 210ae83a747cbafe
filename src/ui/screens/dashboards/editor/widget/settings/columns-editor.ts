/*
 * Edits the columns of a table, or for other widgets just finds out which fields the source has.
 * The full list, hidden columns included, lives in the columnChoices signal of SourceSample, while
 * the WidgetDraft gets the visible ones alone. Ticking, renaming, retyping and moving all end in
 * choose, which writes both, and reset writes both itself. Creating the component starts a
 * detection when no columns are known yet.
 */
import { Component, computed, inject } from '@angular/core';

import type { TableColumn } from '#shared/dashboards/definition';

import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../../kit/select/select';
import type { SelectOption } from '../../../../../kit/select/select-option';
import { FieldErrorComponent } from '../../../../../kit/small/field-error';
import { type ColumnChoice, columnChoices, moved, tableColumnsOf } from './column-choices';
import { SourceSample } from './source-sample';
import { WidgetDraft } from './widget-draft';

const TYPES: readonly SelectOption<NonNullable<TableColumn['type']>>[] = [
  { value: 'text', label: 'Text' },
  { value: 'number', label: 'Number' },
  { value: 'currency', label: 'Currency' },
  { value: 'percent', label: 'Percent', hint: '25 is 25%', hintTone: 'muted' },
  { value: 'date_time', label: 'Date' },
  { value: 'status_badge', label: 'Status badge' },
  { value: 'progress_bar', label: 'Progress bar' },
  { value: 'user_avatar', label: 'Person' },
  { value: 'code', label: 'Code' },
];

/** Which columns a table shows, and how. Of a list, only what its source has is found out. */
@Component({
  selector: 'qx-widget-columns-editor',
  imports: [FieldErrorComponent, IconButtonComponent, SelectComponent],
  template: `
    <section [attr.aria-label]="title()">
      <div class="heading">
        <h4>{{ title() }}</h4>
        @if (hasCustomColumns()) {
          <button type="button" class="qx-button qx-button-ghost qx-button-small" (click)="reset()">
            Show all columns
          </button>
        }
        <button
          type="button"
          class="qx-button qx-button-small"
          [attr.aria-disabled]="sample.loadingColumns()"
          (click)="detect()"
        >
          {{ sample.loadingColumns() ? 'Loading…' : 'Detect' }}
        </button>
      </div>
      <qx-field-error [message]="sample.columnsError()" />
      @if (isTable()) {
        <ul>
          @for (column of sample.columnChoices(); track column.key) {
            <li class="row">
              <input
                #visible
                type="checkbox"
                [attr.aria-label]="'Show ' + column.key"
                [checked]="column.visible"
                [disabled]="column.visible && visibleColumnCount() === 1"
                (change)="set($index, { visible: visible.checked })"
              />
              <span class="key qx-mono" [title]="column.key">{{ column.key }}</span>
              <input
                #label
                class="qx-input"
                [attr.aria-label]="'Heading of ' + column.key"
                [disabled]="!column.visible"
                [value]="column.label"
                (input)="set($index, { label: label.value })"
              />
              <qx-select
                placeholder="Button"
                [ariaLabel]="'Type of ' + column.key"
                [searchable]="false"
                [options]="types"
                [disabled]="!column.visible"
                [value]="column.type ?? 'text'"
                (valueChange)="$event && set($index, { type: $event })"
              />
              <button
                qxIconButton="arrow-up"
                small
                [label]="'Move ' + column.key + ' up'"
                [disabled]="$first"
                (click)="move($index, -1)"
              ></button>
              <button
                qxIconButton="arrow-down"
                small
                [label]="'Move ' + column.key + ' down'"
                [disabled]="$last"
                (click)="move($index, 1)"
              ></button>
            </li>
          }
        </ul>
      } @else {
        <p class="qx-hint">Finds the fields that can be chosen for the parts of an item.</p>
      }
    </section>
  `,
  styleUrl: './settings-tab.css',
  styles: `
    .row {
      flex-wrap: nowrap;
    }

    .key {
      flex: 0 0 9rem;
      overflow: hidden;
      text-overflow: ellipsis;
    }
  `,
})
export class ColumnsEditorComponent {
  protected readonly sample = inject(SourceSample);
  private readonly draft = inject(WidgetDraft);

  protected readonly types = TYPES;
  protected readonly isTable = computed(() => this.draft.widget().type === 'table');
  protected readonly title = computed(() => (this.isTable() ? 'Columns' : 'Fields'));
  /**
   * A missing list and an empty one both mean that nothing was chosen, which is also how
   * columnChoices reads them.
   */
  protected readonly hasCustomColumns = computed(
    () => (this.draft.display().tableColumns ?? []).length > 0,
  );
  /**
   * The template locks the checkbox of the last visible column with this count. Hiding that one
   * too would save an empty list, and an empty list is read as "show all".
   */
  protected readonly visibleColumnCount = computed(
    () => this.sample.columnChoices().filter(({ visible }) => visible).length,
  );

  /**
   * Detects only when there is neither a list nor an error. After a failed attempt it is left to
   * the user to press Detect again, so that reopening the editor does not repeat the failure by
   * itself.
   */
  constructor() {
    // The widget has just become a table.
    const isUnknown = this.sample.columnChoices().length === 0 && !this.sample.columnsError();
    if (isUnknown) this.detect();
  }

  /**
   * The button is marked with aria-disabled alone and still receives clicks while loading, so a
   * second request has to be stopped here.
   */
  protected detect(): void {
    if (!this.sample.loadingColumns()) void this.sample.loadColumns();
  }

  /**
   * The index counts hidden columns too, because the template loops over the whole list. An index
   * into the saved columns would hit the wrong row as soon as something is hidden.
   */
  protected set(index: number, change: Partial<ColumnChoice>): void {
    this.choose(
      this.sample
        .columnChoices()
        .map((column, position) => (position === index ? { ...column, ...change } : column)),
    );
  }

  /**
   * Swaps two neighbours: with a, b, c, index 2 and step -1 give a, c, b. The neighbour may be a
   * hidden column, in which case the order of the visible ones stays the same.
   */
  protected move(index: number, step: -1 | 1): void {
    this.choose(moved(this.sample.columnChoices(), index, step));
  }

  /**
   * Rebuilds the list from its keys alone, so headings and types that the user set are dropped and
   * every column is visible again. The keys keep their present order.
   */
  protected reset(): void {
    const keys = this.sample.columnChoices().map(({ key }) => key);
    this.sample.columnChoices.set(columnChoices(keys, undefined));
    // Undefined rather than a full list, so that the table counts as not customised and the "Show
    // all columns" button goes away.
    this.draft.setDisplay({ tableColumns: undefined });
  }

  /**
   * The two writes differ on purpose. With three columns and the second hidden, the sample keeps
   * three, so that its heading and type return when it is ticked again, and the draft gets two.
   * The first edit of any kind therefore saves all visible columns with their headings, not just
   * the changed one.
   */
  private choose(choices: readonly ColumnChoice[]): void {
    this.sample.columnChoices.set(choices);
    this.draft.setDisplay({ tableColumns: tableColumnsOf(choices) });
  }
}
