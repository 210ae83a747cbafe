/*
 * Ties the logs page together: the store supplies the entries, the view holds filters and loading
 * states, and the exports handle files. The view and the exports are provided here and so live and
 * die with the page, while the store is shared and keeps its entries between visits. Creating the
 * component starts the first refresh.
 */
import { Component, computed, inject, viewChild } from '@angular/core';

import { LOG_LEVELS } from '#shared/log-entry';

import { ExportResultCardComponent } from '../../kit/export/export-result-card';
import { IconComponent } from '../../kit/icon/icon';
import { useScreenKeys } from '../../kit/keyboard/screen-keys';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { PageStateComponent } from '../../kit/page/page-state';
import { SkeletonComponent } from '../../kit/page/skeleton';
import { SelectComponent } from '../../kit/select/select';
import { SearchFieldComponent } from '../../kit/small/search-field';
import { LogExports } from './log-exports';
import { LogListComponent } from './log-list';
import { LogStore } from './log-store';
import { LogView } from './log-view';

/**
 * The empty value stands for no filter, as it does in the view.
 */
const LEVELS = [
  { value: '', label: 'All levels' },
  ...Object.keys(LOG_LEVELS).map((level) => ({ value: level, label: level.toUpperCase() })),
];

/** The application's own log: live, filtered, with credentials masked, and as a file. */
@Component({
  selector: 'qx-logs',
  imports: [
    ExportResultCardComponent,
    IconComponent,
    LogListComponent,
    PageHeaderComponent,
    PageStateComponent,
    SearchFieldComponent,
    SelectComponent,
    SkeletonComponent,
  ],
  providers: [LogExports, LogView],
  templateUrl: './logs.html',
  styleUrl: './logs.css',
})
export default class LogsComponent {
  protected readonly store = inject(LogStore);
  protected readonly view = inject(LogView);
  protected readonly exports = inject(LogExports);
  private readonly searchField = viewChild.required(SearchFieldComponent);
  /**
   * Undefined while the template shows no list; focusing it then does nothing.
   */
  private readonly list = viewChild(LogListComponent);

  protected readonly levels = LEVELS;
  /** Lines of the loading list, in the lengths of real messages. */
  protected readonly placeholders = [62, 38, 81, 47, 70, 33, 55, 76, 42, 66, 51, 84, 36, 59];

  /**
   * Built from the components the store has met, not from the rows in view, so choosing one source
   * leaves the others on offer.
   */
  protected readonly sources = computed(() => [
    { value: '', label: 'All sources' },
    ...this.store.components().map((name) => ({ value: name, label: `[${name}]` })),
  ]);
  /**
   * An export uses the filters of the list in view. During a filter request those are still the
   * previous ones, so it has to wait.
   */
  protected readonly canExport = computed(
    () =>
      !this.exports.exporting() &&
      !this.view.filtering() &&
      !this.view.initialLoading() &&
      this.store.logs().length > 0,
  );

  constructor() {
    // The field is read when the key is pressed; a required view child cannot be read yet in the
    // constructor.
    useScreenKeys({ 'mod+f': () => this.searchField().focus() });
    void this.view.refresh();
  }

  /** The button that did it goes, and the focus must not go with it. */
  protected clearFilters(): void {
    this.view.clearFilters();
    this.searchField().focus();
  }

  protected focusList(event: Event): void {
    event.preventDefault();
    this.list()?.focus();
  }
}
