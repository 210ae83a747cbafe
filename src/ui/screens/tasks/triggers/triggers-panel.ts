/*
 * Shows the triggers and starts what they depend on. The constructor registers the keys and the
 * refresh on trigger activity, then starts public access and the first read of the list side by
 * side; the starting flag falls when both are done. The template reads the view, the actions and
 * the store, while filters and key presses come back through the methods here. Access, actions and
 * view are provided by the component, so their state lives as long as the panel does.
 */
import { Component, inject, signal, viewChild } from '@angular/core';

import { IPC_EVENTS } from '#shared/channels';

import { CollectionCardsComponent } from '../../../kit/collection/collection-cards';
import { CollectionStateComponent } from '../../../kit/collection/collection-state';
import { FilterChipsComponent } from '../../../kit/collection/filter-chips';
import { ALL } from '../../../kit/collection/filters';
import { CardDirective } from '../../../kit/collection/templates';
import { IconComponent } from '../../../kit/icon/icon';
import { useScreenKeys } from '../../../kit/keyboard/screen-keys';
import { PageStateComponent } from '../../../kit/page/page-state';
import { SkeletonComponent } from '../../../kit/page/skeleton';
import { SearchFieldComponent } from '../../../kit/small/search-field';
import { refreshAfter } from '../../../services/refresh-after';
import { WorkflowStore } from '../../../services/workflow-store';
import { AccessSectionComponent } from './access/access-section';
import { PublicAccess } from './access/public-access';
import { DeliveryActivityComponent } from './deliveries/delivery-activity';
import { TriggerCardComponent } from './list/trigger-card';
import { TriggerListView } from './list/trigger-list-view';
import { TriggerActions } from './trigger-actions';
import { TriggerStore } from './trigger-store';

/**
 * The filter type is derived from this list, so a value added here widens `TriggerFilter` as well.
 */
export const TRIGGER_FILTERS = ['all', 'webhook', 'email'] as const;
export type TriggerFilter = (typeof TRIGGER_FILTERS)[number];

const REFRESH_DELAY_MS = 300;

/** What starts work from outside: services that call this computer, and mailboxes. */
@Component({
  selector: 'qx-triggers',
  imports: [
    AccessSectionComponent,
    CardDirective,
    CollectionCardsComponent,
    CollectionStateComponent,
    DeliveryActivityComponent,
    FilterChipsComponent,
    IconComponent,
    PageStateComponent,
    SearchFieldComponent,
    SkeletonComponent,
    TriggerCardComponent,
  ],
  providers: [PublicAccess, TriggerActions, TriggerListView],
  templateUrl: './triggers-panel.html',
  styleUrl: './triggers-panel.css',
})
export class TriggersPanelComponent {
  protected readonly view = inject(TriggerListView);
  protected readonly actions = inject(TriggerActions);
  protected readonly store = inject(TriggerStore);
  private readonly access = inject(PublicAccess);
  private readonly search = viewChild(SearchFieldComponent);
  private readonly cards = viewChild(CollectionCardsComponent);

  /** How things stand is not known yet. */
  protected readonly isStarting = signal(true);

  constructor() {
    // Both view children are signals that stay undefined until rendered, so the search field is
    // looked up at the key press and not here.
    useScreenKeys({ 'mod+f': () => this.search()?.focus(), 'mod+n': () => this.add() });
    refreshAfter([IPC_EVENTS.triggerActivity], REFRESH_DELAY_MS, () => this.store.load());
    // `inject` works only in the injection context of the constructor, which is why the store is
    // fetched here and handed to the async method.
    void this.start(inject(WorkflowStore));
  }

  /**
   * "all" becomes the shared ALL marker of the collection filters; "email" is passed on as `{
   * kind: 'email' }`.
   */
  setFilter(filter: TriggerFilter): void {
    this.view.setFilters({ kind: filter === 'all' ? ALL : filter });
  }

  add(): void {
    void this.actions.add();
  }

  /** To the triggers that it found. */
  protected leaveSearch(event: Event): void {
    event.preventDefault();
    this.cards()?.focus();
  }

  /**
   * The workflows are not awaited, so slow or failing names hold nothing back.
   */
  private async start(workflows: WorkflowStore): Promise<void> {
    // The cards show the id of a workflow whose name is not known.
    workflows.load().catch(() => undefined);
    await Promise.all([this.access.start(), this.view.refresh()]);
    this.isStarting.set(false);
  }
}
