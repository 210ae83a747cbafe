/*
 * Shows the marketplace and turns the address, the filters and the keyboard into questions to the
 * catalogue. The catalogue holds filters and items, and the lists and active filters shown here
 * are computed from it. An effect carries the query from the address into the catalogue: its first
 * run begins the listing, later runs narrow it. Catalogue, installation and visits are provided by
 * this component, so their state lives and ends with the screen.
 */
import { Dialog } from '@angular/cdk/dialog';
import {
  Component,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';

import { MARKETPLACE_ITEM_TYPES, type MarketplaceItemType } from '#shared/records/marketplace';

import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { formatShortcutLabel } from '../../kit/keyboard/platform';
import { useScreenKeys } from '../../kit/keyboard/screen-keys';
import { Catalogue, MAX_QUERY_LENGTH, type Publisher } from '../../kit/marketplace/catalogue';
import { CatalogueItemsComponent } from '../../kit/marketplace/catalogue-items';
import { ItemInstallation } from '../../kit/marketplace/item-installation';
import { ITEM_TYPES } from '../../kit/marketplace/item-types';
import { MARKETPLACE_SORT_OPTIONS } from '../../kit/marketplace/marketplace';
import { PageStateComponent } from '../../kit/page/page-state';
import { SkeletonComponent } from '../../kit/page/skeleton';
import { SelectComponent } from '../../kit/select/select';
import type { SelectOption } from '../../kit/select/select-option';
import { type Chip, ChipRowComponent } from '../../kit/small/chip-row';
import { SearchFieldComponent } from '../../kit/small/search-field';
import { ItemVisits } from './item-visits';
import { announceUpdates } from './announce-updates';

/**
 * Also one of the page sizes offered below, so the select has a matching option from the start.
 */
const FIRST_PAGE_SIZE = 24;
const PAGE_SIZES = [15, FIRST_PAGE_SIZE, 50, 100].map((value) => ({ value, label: String(value) }));

/**
 * The value undefined stands for no filter on the type. The other chips follow the order of the
 * shared list, so a new type there needs only its entry in `ITEM_TYPES`.
 */
const TYPES: readonly Chip<MarketplaceItemType | undefined>[] = [
  { value: undefined, label: 'All Assets', icon: 'layers' },
  ...MARKETPLACE_ITEM_TYPES.map((value) => {
    const { plural: label, icon } = ITEM_TYPES[value];
    return { value, label, icon };
  }),
];

const PUBLISHERS: readonly SelectOption<Publisher>[] = [
  { value: 'all', label: 'All publishers' },
  { value: 'official', label: 'Official Orvane' },
  { value: 'community', label: 'Community' },
];

const POPULAR = ['Git', 'Decision', 'Summary', 'Security'];

const TEXTS = {
  loading: 'Loading Marketplace catalog.',
  empty: {
    icon: 'store',
    title: 'Nothing published yet',
    message: 'The Marketplace is live. What others publish shows here.',
  },
  nothingFound: {
    title: 'Nothing matches these filters',
    message: 'Try a broader search, or another type or category.',
  },
} as const;

/** Where a slash is a letter, or belongs to a list of choices. */
const TYPED = 'input, textarea, select, [role=combobox], [contenteditable=true]';

/** How far the page is scrolled before its header stands apart from it. */
const SCROLLED = 8;

/** What others have published: to search, to read about and to install. */
@Component({
  selector: 'qx-marketplace',
  imports: [
    CatalogueItemsComponent,
    ChipRowComponent,
    IconButtonComponent,
    IconComponent,
    PageStateComponent,
    SearchFieldComponent,
    SelectComponent,
    SkeletonComponent,
  ],
  providers: [Catalogue, ItemInstallation, ItemVisits],
  host: { '(document:keydown)': 'onKey($event)' },
  templateUrl: './marketplace.html',
  styleUrl: './marketplace.css',
})
export default class MarketplaceComponent {
  protected readonly catalogue = inject(Catalogue);
  protected readonly installation = inject(ItemInstallation);
  protected readonly visits = inject(ItemVisits);
  private readonly dialogs = inject(Dialog);
  /**
   * A required query throws when it is read before the view exists. It is therefore read inside
   * key handlers and not in the constructor.
   */
  private readonly search = viewChild.required(SearchFieldComponent);

  /** From the address. */
  readonly query = input<string>();

  protected readonly isScrolled = signal(false);
  /**
   * The first choice has the value undefined, which takes the filter away. A category with an
   * empty description uses its name as the hint.
   */
  protected readonly categories = computed(() => [
    { value: undefined, label: 'All Categories' },
    ...this.catalogue.categories().map(({ id, name, description }) => ({
      value: id,
      label: name,
      hint: description || name,
    })),
  ]);
  /**
   * Each line gives an object when its filter is set and otherwise '', undefined or false, which
   * the last step drops. With the query 'git' and the publisher 'official', two entries remain.
   * `without` is the change to the filters that removes that one entry. The category's name stays
   * empty while the categories have not arrived.
   */
  protected readonly activeFilters = computed(() => {
    const { query, type, categoryId, publisher } = this.catalogue.filters();
    const category = this.catalogue.categories().find(({ id }) => id === categoryId);
    return [
      query && { name: 'Query', value: `"${query}"`, without: { query: '' } },
      type && { name: 'Type', value: ITEM_TYPES[type].plural, without: { type: undefined } },
      categoryId && {
        name: 'Category',
        value: category?.name ?? '',
        without: { categoryId: undefined },
      },
      publisher !== 'all' && {
        name: 'Publisher',
        value: PUBLISHERS.find(({ value }) => value === publisher)?.label ?? '',
        without: { publisher: 'all' as const },
      },
    ].filter((filter) => typeof filter === 'object');
  });

  protected readonly types = TYPES;
  protected readonly publishers = PUBLISHERS;
  protected readonly sorts = MARKETPLACE_SORT_OPTIONS;
  protected readonly pageSizes = PAGE_SIZES;
  protected readonly popular = POPULAR;
  protected readonly texts = TEXTS;
  protected readonly scrolled = SCROLLED;
  protected readonly maxQueryLength = MAX_QUERY_LENGTH;
  /**
   * A string pattern replaces just the first plus, which is enough for a shortcut of two keys:
   * 'Ctrl+K' becomes 'Ctrl K'.
   */
  protected readonly searchKeys = formatShortcutLabel('mod+K').replace('+', ' ');

  constructor() {
    const focusSearch = () => this.search().focus();
    useScreenKeys({ 'mod+k': focusSearch, 'mod+f': focusSearch });
    announceUpdates(this.catalogue);
    // A plain variable, not a signal, since nothing has to react when it changes.
    let hasBegun = false;
    effect(() => {
      // Blanks are trimmed before the cut, so they do not use up the permitted length. A missing
      // query counts as an empty one.
      const query = (this.query() ?? '').trim().slice(0, MAX_QUERY_LENGTH);
      // Keeps the catalogue's filters from becoming a dependency of the effect. Otherwise typing a
      // search would run it again and put back the query from the address.
      untracked(() => {
        // The first run begins even with an empty query, as that is what loads the list. Later
        // runs ask again only when the query differs from the one in force.
        if (!hasBegun) this.catalogue.begin({ pageSize: FIRST_PAGE_SIZE, query });
        else if (query !== this.catalogue.filters().query) this.catalogue.narrow({ query });
        hasBegun = true;
      });
    });
  }

  /** A slash leads to the search, except where one can be typed. */
  protected onKey(event: KeyboardEvent): void {
    // Shift is left out on purpose of this test, because some keyboard layouts need it to type a
    // slash.
    const isHeld = event.ctrlKey || event.metaKey || event.altKey;
    if (event.key !== '/' || isHeld || event.defaultPrevented) return;
    const isTyped = event.target instanceof Element && event.target.matches(TYPED);
    // With a dialog open, the search lies behind it and must not take the focus away.
    if (isTyped || this.dialogs.openDialogs.length > 0) return;
    // Otherwise the slash would be typed into the field that receives the focus on the next line.
    event.preventDefault();
    this.search().focus();
  }

  /**
   * Gives up the focus, after which a slash leads back to the search instead of being typed. The
   * check is needed because an event target need not be an element.
   */
  protected leaveSearch({ target }: Event): void {
    if (target instanceof HTMLElement) target.blur();
  }
}
