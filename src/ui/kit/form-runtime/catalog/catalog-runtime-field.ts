/*
 * Lets the user pick one catalog item and keeps the stored answer in step with the rest of the
 * form. The field's catalog settings are normalized and opened in a CatalogBrowsing that belongs
 * to this component alone, and its results feed the cards, the paging and the thumbnails. A pick
 * is emitted through `valueChange` and counts as selected once the parent hands it back as
 * `value`. From then on an effect renders the body again when other answers change, and emits the
 * result if it differs.
 */
import {
  Component,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';

import { normalizeCatalogConfig } from '#shared/forms/catalog/catalog-config';
import type { CatalogItem } from '#shared/forms/catalog/catalog-item';
import type { FormValues } from '#shared/forms/form-values';
import type { AppFormField } from '#shared/records/app';
import { counted } from '#shared/text/counted';

import { IconComponent } from '../../icon/icon';
import { nextInTurn } from '../../menu/arrow-keys';
import { PaginationComponent } from '../../pagination/pagination';
import { SkeletonComponent } from '../../page/skeleton';
import { SelectComponent } from '../../select/select';
import { SearchFieldComponent } from '../../small/search-field';
import { CatalogBrowsing } from './catalog-browsing';
import { CatalogCardComponent } from './catalog-card';
import { CatalogPreviewComponent } from './catalog-preview';
import {
  type CatalogSelection,
  itemOf,
  renderScope,
  selectionIn,
  selectionOf,
} from './catalog-selection';
import { Thumbnails } from './thumbnails';

const SEARCH_PAUSE_MS = 250;

/** Picks one item of a catalog. The answer follows what is typed elsewhere in the form. */
@Component({
  selector: 'qx-catalog-runtime-field',
  imports: [
    CatalogCardComponent,
    CatalogPreviewComponent,
    IconComponent,
    PaginationComponent,
    SearchFieldComponent,
    SelectComponent,
    SkeletonComponent,
  ],
  providers: [CatalogBrowsing],
  host: { '[class.rail]': "presentation() === 'rail'", '[class.disabled]': 'disabled()' },
  templateUrl: './catalog-runtime-field.html',
  styleUrl: './catalog-runtime-field.css',
})
export class CatalogRuntimeFieldComponent {
  protected readonly counted = counted;
  protected readonly browsing = inject(CatalogBrowsing);
  private readonly thumbnails = inject(Thumbnails);

  readonly field = input.required<Pick<AppFormField, 'key' | 'label' | 'catalog'>>();
  /** A `CatalogSelection`; anything else counts as none. */
  readonly value = input<unknown>();
  /** All answers of the form. */
  readonly values = input<Readonly<FormValues>>({});
  readonly disabled = input(false);
  /** "rail": a narrow column, whose preview stands elsewhere. */
  readonly presentation = input<'inline' | 'rail'>('inline');
  readonly valueChange = output<CatalogSelection>();

  /**
   * A string rather than the object, since equal strings count as no change. A new `field` object
   * with the same catalog therefore does not reopen the catalog and clear the search.
   */
  private readonly settings = computed(() => JSON.stringify(this.field().catalog ?? {}));
  protected readonly config = this.browsing.config;
  private readonly restored = computed(() => selectionIn(this.value()));
  private readonly picked = signal<CatalogItem | undefined>(undefined);

  /** As the catalog has it now, else as it was when it was chosen. */
  protected readonly selectedItem = computed(() => {
    const restored = this.restored();
    const id = restored?.id;
    if (!restored) return undefined;
    const known = this.browsing.items().find((item) => item.id === id);
    const picked = this.picked();
    // The picked item covers a choice that is not among the browsed items, but only while its id
    // matches the stored answer. If the form puts another id there, the item is rebuilt from that
    // answer.
    return known ?? (picked?.id === id ? picked : itemOf(restored));
  });
  protected readonly currentSelection = computed(() => {
    const item = this.selectedItem();
    return item && selectionOf(item, renderScope(this.values(), this.field().key));
  });
  protected readonly previewMode = computed(() =>
    this.presentation() === 'rail' ? 'none' : this.config().preview.mode,
  );
  /**
   * With 2 items shown out of 25 the first test holds; the second covers results that report
   * several pages without a larger total.
   */
  protected readonly showPagination = computed(() => {
    const { total, items, pageCount } = this.browsing.results();
    return total > items.length || pageCount > 1;
  });
  protected readonly hasPictures = computed(() =>
    this.browsing.results().items.some(({ image }) => image),
  );
  /** The one that Tab leads to. */
  protected readonly stop = computed(() => {
    // Falls back to the first card when the selected one is not on this page, so Tab can still
    // reach the group. Undefined when there are no items.
    const { items } = this.browsing.results();
    return (items.find(({ id }) => id === this.selectedItem()?.id) ?? items[0])?.id;
  });

  protected readonly searchInput = signal('');
  private lastEmitted = '';

  constructor() {
    effect(() => {
      const config = normalizeCatalogConfig(JSON.parse(this.settings()));
      untracked(() => {
        this.searchInput.set('');
        // The default can be looked up only after `open` has settled, because it is searched for
        // among the loaded items.
        void this.browsing.open(config).then(() => this.chooseDefault());
      });
    });
    effect(() => {
      const images = this.browsing.results().items.flatMap(({ image }) => image ?? []);
      void untracked(() =>
        this.thumbnails.resolveThumbnails(images, this.browsing.appId() || undefined),
      );
    });
    // The stored answer always has the body as it reads now.
    effect(() => {
      const selection = this.currentSelection();
      const text = JSON.stringify(selection);
      // Compared as JSON, which leaves out undefined members, so an answer stored without a price
      // equals a fresh one whose price is undefined. An answer that lacks `rendered` does differ,
      // and is emitted once with the body filled in.
      if (!selection || text === JSON.stringify(untracked(this.value))) return;
      // A rule that puts something else there has the last word.
      if (text === this.lastEmitted) return;
      this.lastEmitted = text;
      this.valueChange.emit(selection);
    });
    effect((onCleanup) => {
      const search = this.searchInput();
      // Typing "sky" quickly asks once: each new text clears the timer before it, and the last one
      // runs after 250 ms. An emptied search waits 0 ms, so the full list returns without the
      // pause.
      const pause = search ? SEARCH_PAUSE_MS : 0;
      const timer = setTimeout(() => this.browsing.ask({ search }), pause);
      onCleanup(() => clearTimeout(timer));
    });
  }

  private chooseDefault(): void {
    const { defaultItemId } = this.config();
    const item = this.browsing.items().find(({ id }) => id === defaultItemId);
    // An answer that is already there wins over the default, and a default that is not among the
    // items is ignored.
    if (item && !this.restored()) this.select(item);
  }

  protected select(item: CatalogItem): void {
    this.picked.set(item);
    this.valueChange.emit(selectionOf(item, renderScope(this.values(), this.field().key)));
  }

  protected submitSearch(event: Event): void {
    event.preventDefault();
    this.browsing.ask({ search: this.searchInput() });
  }

  protected clearFilters(): void {
    this.searchInput.set('');
    this.browsing.clearFilters();
  }

  /** The arrows walk; Enter and Space choose, since a choice changes the form. */
  protected walk(event: KeyboardEvent): void {
    // Other keys give undefined and return before `preventDefault`, so Tab, Enter and Space keep
    // their usual effect.
    const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key];
    const { currentTarget } = event;
    if (!step || !(currentTarget instanceof HTMLElement)) return;
    event.preventDefault();
    const cards = [...currentTarget.querySelectorAll<HTMLElement>('[role=radio]')];
    const current = cards.find((card) => card === document.activeElement);
    nextInTurn(cards, current, step === 1 ? 1 : -1)?.focus();
  }
}
