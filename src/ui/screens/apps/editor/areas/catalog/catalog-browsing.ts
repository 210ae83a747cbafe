/*
 * Edits how a catalog is searched, sorted and paged, which item is picked at the start and how a
 * pick is previewed. What the template shows is derived from the source and config signals of the
 * base class, and changes go back through updateCatalog as a patch of the affected keys. Items of
 * a template collection are fetched over IPC whenever the chosen collection changes.
 */
import { Component, Injector, afterNextRender, computed, inject, resource } from '@angular/core';

import { IPC } from '#shared/channels';
import {
  CATALOG_PAGE_SIZE_OPTIONS,
  CATALOG_SORT_OPTIONS,
  type CatalogSortId,
} from '#shared/forms/catalog/catalog-limits';

import { SelectComponent } from '../../../../../kit/select/select';
import { IpcClient } from '../../../../../services/ipc-client';
import { COLUMNS, LAYOUTS, PREVIEW_MODES } from './catalog-choices';
import { CatalogPartDirective } from './catalog-part';
import { SettingLineComponent } from './setting-line';

/** How people look through a catalog, and how they see what they picked. */
@Component({
  selector: 'qx-catalog-browsing',
  imports: [SelectComponent, SettingLineComponent],
  templateUrl: './catalog-browsing.html',
  styleUrl: './catalog-part.css',
})
export class CatalogBrowsingComponent extends CatalogPartDirective {
  private readonly ipc = inject(IpcClient);
  private readonly injector = inject(Injector);

  protected readonly layouts = LAYOUTS;
  protected readonly columns = COLUMNS;
  protected readonly previewModes = PREVIEW_MODES;
  protected readonly sorts = CATALOG_SORT_OPTIONS;
  protected readonly flags = [
    { key: 'searchable' as const, label: 'Show a search box' },
    { key: 'showCategories' as const, label: 'Show category filters' },
    { key: 'showTags' as const, label: 'Show tag filters' },
  ];

  /**
   * Undefined for other sources keeps the resource below idle, so its loader does not run.
   */
  private readonly collection = computed(() => {
    const { type, collection } = this.source();
    return type === 'templates' ? collection : undefined;
  });
  private readonly templates = resource({
    params: () => this.collection(),
    // A failed call counts as an empty collection, which spares the computed list below an error
    // state.
    loader: ({ params: collection }) =>
      this.ipc.invoke(IPC.apps.templateCollectionItems, { collection }).catch(() => []),
  });
  /** Those of other sources are known only while the form runs. */
  protected readonly items = computed(() => {
    const { type, items } = this.source();
    const { defaultItemId } = this.config();
    // While the templates are loading their value is undefined, so the list is empty until they
    // arrive.
    const known = type === 'inline' ? items : (this.collection() && this.templates.value()) || [];
    const options = known.map(({ id, title }) => ({ value: id, label: title || id }));
    // A chosen id that is not among the known items gets an option of its own, labelled with the
    // id. Otherwise the select could not show the stored choice, for example with a connector
    // source.
    const isKnown = !defaultItemId || options.some(({ value }) => value === defaultItemId);
    return [
      { value: '', label: 'Nothing' },
      ...(isKnown ? [] : [{ value: defaultItemId, label: defaultItemId }]),
      ...options,
    ];
  });

  protected setFlag(key: 'searchable' | 'showCategories' | 'showTags', isOn: boolean): void {
    this.updateCatalog({ [key]: isOn });
  }

  /** A size that is not offered yet takes the place of the former one, or there would be ever more. */
  protected setPageSize(size: string): void {
    const { pageSize: before, pageSizeOptions } = this.config();
    const isOffered = pageSizeOptions.includes(Number(size));
    // Going from 96 to 10 drops 96, while a former size that is among CATALOG_PAGE_SIZE_OPTIONS
    // stays. Choosing a size already on offer removes nothing.
    const kept = pageSizeOptions.filter(
      (offered) => isOffered || offered !== before || CATALOG_PAGE_SIZE_OPTIONS.includes(offered),
    );
    this.updateCatalog({ pageSize: size || undefined, pageSizeOptions: kept });
  }

  /** The order that the picker starts with is offered in any case, and stays ticked. */
  protected toggleSort(id: CatalogSortId, box: HTMLInputElement): void {
    const others = this.config().sortOptions.filter((each) => each !== id);
    const wanted = new Set(box.checked ? [...others, id] : others);
    // Filtering the full list keeps its fixed order, in whatever order the boxes were ticked.
    this.updateCatalog({
      sortOptions: this.sorts.map(({ value }) => value).filter((each) => wanted.has(each)),
    });
    // The browser has already flipped the box. If the config ends up unchanged, the binding has
    // nothing new to write, so the box is set by hand after the next render.
    const show = () => void (box.checked = this.config().sortOptions.includes(id));
    afterNextRender(show, { injector: this.injector });
  }

  protected updatePreview(values: object): void {
    // The patch carries the preview as a whole, so the settings that did not change are copied
    // into it.
    this.updateCatalog({ preview: { ...this.config().preview, ...values } });
  }
}
