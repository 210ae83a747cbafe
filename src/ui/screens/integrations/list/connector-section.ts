import { Component, booleanAttribute, computed, input, output, viewChild } from '@angular/core';

import { CollectionCardsComponent } from '../../../kit/collection/collection-cards';
import { CardDirective } from '../../../kit/collection/templates';
import { IconComponent } from '../../../kit/icon/icon';
import { PageStateComponent } from '../../../kit/page/page-state';
import { SkeletonComponent } from '../../../kit/page/skeleton';
import { PaginationComponent } from '../../../kit/pagination/pagination';
import type { ConnectorEntry, ConnectorKind, ConnectorList } from '../connector-kind';
import { CategoryBarComponent } from './category-bar';
import { ConnectorCardComponent } from './connector-card';

/** The connectors of one kind. */
@Component({
  selector: 'qx-connector-section',
  imports: [
    CardDirective,
    CategoryBarComponent,
    CollectionCardsComponent,
    ConnectorCardComponent,
    IconComponent,
    PageStateComponent,
    PaginationComponent,
    SkeletonComponent,
  ],
  host: { role: 'region', '[attr.aria-label]': 'kind().label' },
  templateUrl: './connector-section.html',
  styleUrl: './connector-section.css',
})
export class ConnectorSectionComponent {
  readonly kind = input.required<ConnectorKind>();
  readonly list = input.required<ConnectorList>();
  /** Another kind is not there yet, and this one stands still for it. */
  readonly waits = input(false, { transform: booleanAttribute });
  /** The search that all kinds share, and the filters of this one, are to go. */
  readonly clearFilters = output();
  /** The user looks for a ready-made one. */
  readonly gallery = output();

  private readonly cards = viewChild<CollectionCardsComponent<ConnectorEntry>>('cards');

  protected readonly nothingFound = computed(() => {
    const query = this.list().filters().search.trim();
    return `No ${this.list().nouns} match ${query ? `“${query}”` : 'this category'}.`;
  });
  protected readonly hasPages = computed(
    () => this.list().filtered().length > (this.list().options.pageSize ?? Infinity),
  );

  focus(): void {
    this.cards()?.focus();
  }

  /** Leads to a connector, if this page of the section shows it. */
  show(id: string): void {
    this.cards()?.show(id);
  }
}
