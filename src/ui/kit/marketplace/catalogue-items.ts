import {
  Component,
  ElementRef,
  booleanAttribute,
  computed,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';

import type { MarketplaceItem } from '#shared/records/marketplace';

import type { IconName } from '../icon/icons';
import { CardsDirective } from '../list/cards';
import { PageStateComponent } from '../page/page-state';
import { SkeletonComponent } from '../page/skeleton';
import { PaginationComponent } from '../pagination/pagination';
import type { SelectOption } from '../select/select-option';
import type { Catalogue } from './catalogue';
import { MarketplaceCardComponent } from './item-card';

/** What stands where no items are. */
export interface CatalogueTexts {
  readonly loading: string;
  readonly empty: { readonly icon: IconName; readonly title: string; readonly message: string };
  readonly nothingFound: { readonly title: string; readonly message: string };
}

/** The items of one page, or why there are none, and the way to the other pages. */
@Component({
  selector: 'qx-catalogue-items',
  imports: [
    CardsDirective,
    MarketplaceCardComponent,
    PageStateComponent,
    PaginationComponent,
    SkeletonComponent,
  ],
  templateUrl: './catalogue-items.html',
  styleUrl: './catalogue-items.css',
})
export class CatalogueItemsComponent {
  readonly catalogue = input.required<Catalogue>();
  readonly texts = input.required<CatalogueTexts>();
  /** The id of the item that is being installed. */
  readonly installing = input<string | null>(null);
  /** Cards say all about their item, and open it. */
  readonly details = input(false, { transform: booleanAttribute });
  readonly placeholders = input(6);
  readonly pageSizes = input.required<readonly SelectOption<number>[]>();
  readonly install = output<MarketplaceItem>();
  readonly open = output<MarketplaceItem>();

  protected readonly places = computed(() => Array.from({ length: this.placeholders() }));
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly cards = viewChild(CardsDirective);

  focus(): void {
    this.cards()?.focus();
  }

  protected openByKey({ target, currentTarget }: Event, item: MarketplaceItem): void {
    if (target === currentTarget) this.open.emit(item);
  }

  /** The next page is read from its top. */
  protected async goTo(page: number): Promise<void> {
    await this.catalogue().goTo(page - 1);
    this.element.scrollIntoView({ block: 'start' });
  }
}
