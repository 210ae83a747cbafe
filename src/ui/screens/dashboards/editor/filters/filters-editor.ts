/*
 * Edits the filters of a dashboard as drafts and closes with the filters made from them, once
 * faultOfFilters() finds nothing. Changes go through the drafts signal as new arrays, while the
 * filters handed to the dialog stay as they were, for the comparison on saving. The connections
 * are loaded alongside and may come late or not at all.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  signal,
  viewChildren,
} from '@angular/core';

import { IPC } from '#shared/channels';
import type { GlobalFilter } from '#shared/dashboards/definition';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { IpcClient } from '../../../../services/ipc-client';
import { DashboardStore } from '../../dashboard-store';
import { isFilterInUse } from '../../widget-uses-filter';
import {
  CONTROL_TYPES,
  type FilterDraft,
  draftOfFilter,
  faultOfFilters,
  filtersOfDrafts,
  hasOptions,
  newFilterDraft,
} from './filter-drafts';

/** The filters above the widgets of a dashboard. Closes with all of them, or with nothing. */
@Component({
  selector: 'qx-dashboard-filters-editor',
  imports: [FieldErrorComponent, IconButtonComponent, IconComponent, SelectComponent],
  host: { class: 'qx-dialog qx-dialog-large' },
  templateUrl: './filters-editor.html',
  styleUrl: './filters-editor.css',
})
export class DashboardFiltersEditorComponent {
  private readonly filters = inject<readonly GlobalFilter[]>(DIALOG_DATA);
  protected readonly dialog = inject<DialogRef<GlobalFilter[]>>(DialogRef);
  private readonly ipc = inject(IpcClient);
  private readonly store = inject(DashboardStore);
  private readonly injector = inject(Injector);
  private readonly labels = viewChildren<ElementRef<HTMLInputElement>>('label');

  /**
   * Has to stand before folded, whose first value is computed from it.
   */
  protected readonly drafts = signal<readonly FilterDraft[]>(this.filters.map(draftOfFilter));
  /** Whose options are hidden at first: all filters are in sight, to be put in order. */
  protected readonly folded = signal(
    new Set(this.drafts().flatMap((draft) => (hasOptions(draft) ? draft.id : []))),
  );
  protected readonly connections = signal<readonly SelectOption<string>[]>([]);
  protected readonly error = signal('');
  protected readonly controlTypes = CONTROL_TYPES;
  protected readonly hasOptions = hasOptions;
  protected readonly optionsHint = 'Open = open\nIn progress = in_progress\nDone = done';
  protected readonly isEmpty = computed(() => this.drafts().length === 0);

  constructor() {
    // Without an answer, options can still be listed here.
    this.loadConnections().catch(() => undefined);
  }

  protected isInUse({ key }: FilterDraft): boolean {
    // Asks about the key as typed now, trimmed as it will be stored, against the widgets of the
    // dashboard in the store; without a dashboard there are none.
    const widgets = this.store.activeDashboard()?.widgets ?? [];
    return isFilterInUse(key.trim(), widgets, this.store.widgetStates());
  }

  protected set(index: number, changes: Partial<FilterDraft>): void {
    this.drafts.update((drafts) =>
      drafts.map((draft, at) => (at === index ? { ...draft, ...changes } : draft)),
    );
  }

  protected add(): void {
    this.drafts.update((drafts) => [...drafts, newFilterDraft(drafts.length + 1)]);
    // The field of the new filter is drawn after this method ends. Its text is selected, so that
    // typing replaces a label such as Filter 3.
    afterNextRender(() => this.labels().at(-1)?.nativeElement.select(), {
      injector: this.injector,
    });
  }

  protected remove(index: number): void {
    this.drafts.update((drafts) => drafts.toSpliced(index, 1));
  }

  protected move(index: number, step: 1 | -1): void {
    this.drafts.update((drafts) => {
      const moved = drafts[index];
      // The target counts in the list without the moved one: of a, b, c, moving a by 1 leaves b, c
      // and puts it at 1, giving b, a, c. An index without a draft changes nothing.
      return moved ? drafts.toSpliced(index, 1).toSpliced(index + step, 0, moved) : drafts;
    });
  }

  protected save(): void {
    const fault = faultOfFilters(this.drafts());
    // Set in both cases, which clears an earlier message.
    this.error.set(fault);
    // Unfolds the options, since the fault may lie in a field hidden there.
    if (fault) this.folded.set(new Set());
    else this.dialog.close(filtersOfDrafts(this.drafts(), this.filters));
  }

  private async loadConnections(): Promise<void> {
    // A failure rejects and is caught in the constructor; the list of connections then stays
    // empty.
    const connections = await this.ipc.invoke(IPC.dataSources.list);
    this.connections.set(connections.map(({ id, name }) => ({ value: id, label: name })));
  }
}
