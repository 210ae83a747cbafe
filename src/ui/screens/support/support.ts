/*
 * Shows the user's support tickets with search and filters, and opens the dialogs that raise a
 * ticket or show one. The filters and the tickets live in SupportStore; this screen adds the typed
 * search text and a delay before it is applied. One effect loads the tickets whenever the account
 * is signed in. A second one waits until the account is resolved and then goes on with a ticket
 * that was wanted before signing in.
 */
import { Dialog } from '@angular/cdk/dialog';
import {
  Component,
  DestroyRef,
  computed,
  effect,
  inject,
  linkedSignal,
  untracked,
  viewChild,
} from '@angular/core';
import { RouterLink } from '@angular/router';

import {
  type SupportTicket,
  TICKET_CATEGORIES,
  TICKET_CATEGORY_LABELS,
  TICKET_STATUSES,
  TICKET_STATUS_LABELS,
  type TicketCategory,
  type TicketStatus,
  ticketReference,
} from '#shared/records/support-ticket';

import { openDialog } from '../../kit/dialog/open-dialog';
import { IconComponent } from '../../kit/icon/icon';
import { useScreenKeys } from '../../kit/keyboard/screen-keys';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { PageStateComponent } from '../../kit/page/page-state';
import { SkeletonComponent } from '../../kit/page/skeleton';
import { SelectComponent } from '../../kit/select/select';
import { SearchFieldComponent } from '../../kit/small/search-field';
import { AccountSessionService } from '../../services/account-session';
import { SupportUnreadService } from '../../shell/status/support-unread';
import { keepTicketsFresh } from './keep-tickets-fresh';
import { NewTicketDialogComponent } from './new-ticket/new-ticket-dialog';
import { ProductRatingCardComponent } from './rating/product-rating-card';
import { SupportStore } from './support-store';
import { TicketDialogComponent } from './ticket/ticket-dialog';
import { TicketListComponent } from './ticket-list';
import { TICKET_KINDS } from './ticket-words';
import { keepWantedTicket, takeWantedTicket } from './wanted-ticket';

/**
 * Milliseconds of rest after the last change before the store is asked. Three changes 100 ms apart
 * lead to one search, 300 ms after the third.
 */
const SEARCH_DELAY = 300;

/**
 * The empty value means no filter; toggleStatus hands the same value to the store to switch a
 * status off.
 */
const STATUSES: readonly { value: TicketStatus | ''; label: string }[] = [
  { value: '', label: 'All statuses' },
  ...TICKET_STATUSES.map((value) => ({ value, label: TICKET_STATUS_LABELS[value] })),
];
const CATEGORIES: readonly { value: TicketCategory | ''; label: string }[] = [
  { value: '', label: 'All types' },
  ...TICKET_CATEGORIES.map((value) => ({ value, label: TICKET_CATEGORY_LABELS[value] })),
];
const QUICK = (['WAITING_ON_USER', 'OPEN', 'IN_PROGRESS'] as const).map((status) => ({
  status,
  label: TICKET_STATUS_LABELS[status],
}));

/** Getting help: the user's tickets, and new ones. */
@Component({
  selector: 'qx-support',
  imports: [
    IconComponent,
    PageHeaderComponent,
    PageStateComponent,
    ProductRatingCardComponent,
    RouterLink,
    SearchFieldComponent,
    SelectComponent,
    SkeletonComponent,
    TicketListComponent,
  ],
  templateUrl: './support.html',
  styleUrl: './support.css',
})
export default class SupportComponent {
  protected readonly store = inject(SupportStore);
  protected readonly account = inject(AccountSessionService);
  private readonly unread = inject(SupportUnreadService);
  private readonly dialog = inject(Dialog);
  private readonly searchField = viewChild(SearchFieldComponent);
  /**
   * Undefined until the first search. clearTimeout accepts that, so no caller has to check.
   */
  private searchTimer: ReturnType<typeof setTimeout> | undefined;

  protected readonly kinds = TICKET_KINDS;
  protected readonly statuses = STATUSES;
  protected readonly categories = CATEGORIES;
  protected readonly quickFilters = QUICK;
  /** The lengths of the titles in the list that loads. */
  protected readonly placeholders = ['62%', '78%', '48%', '70%', '56%'];
  /** What stands in the search field, before it is searched for. */
  protected readonly search = linkedSignal(() => this.store.filters().query);
  /**
   * A reload with tickets already in the list keeps them on screen; placeholders appear only when
   * there is nothing to show yet.
   */
  protected readonly showSkeletons = computed(
    () => this.store.loading() && this.store.tickets().length === 0,
  );
  /** Whoever has no tickets has nothing to filter. */
  protected readonly hasAny = computed(
    () =>
      this.store.tickets().length > 0 ||
      this.store.hasFilters() ||
      this.store.loading() ||
      this.store.error() !== '',
  );

  constructor() {
    useScreenKeys({ 'mod+f': () => this.searchField()?.focus() });
    keepTicketsFresh();
    // Without this, a search still waiting would run after the screen is gone.
    inject(DestroyRef).onDestroy(() => clearTimeout(this.searchTimer));
    // Only the sign-in state should run this again. The load is untracked, or the signals it reads
    // would become triggers too and could start it over.
    effect(() => {
      if (this.account.isAuthenticated()) untracked(() => this.loadOwnTickets());
    });
    // Runs again until the account is resolved, then destroys itself before doing anything else,
    // so a later change of the account cannot open the dialog a second time. The wish is taken
    // even when nobody is signed in, which drops it.
    const start = effect(() => {
      if (this.account.resolving()) return;
      start.destroy();
      const wanted = takeWantedTicket();
      if (wanted && this.account.isAuthenticated()) void this.newTicket(wanted.category);
    });
  }

  protected searchFor(query: string): void {
    // The field shows the text at once, while the store hears of it only when the timer fires.
    this.search.set(query);
    clearTimeout(this.searchTimer);
    this.searchTimer = setTimeout(() => void this.store.applyFilters({ query }), SEARCH_DELAY);
  }

  /**
   * Choosing the active status again removes it: with OPEN set, OPEN gives '' and IN_PROGRESS
   * replaces it.
   */
  protected toggleStatus(status: TicketStatus): void {
    const isOn = this.store.filters().status === status;
    void this.store.applyFilters({ status: isOn ? '' : status });
  }

  /** The button that did it goes, and the focus must not go with it. */
  protected clearFilters(): void {
    // A search still waiting would otherwise bring the old text back after the filters were
    // cleared.
    clearTimeout(this.searchTimer);
    this.search.set('');
    void this.store.clearFilters();
    this.searchField()?.focus();
  }

  protected async newTicket(category?: TicketCategory): Promise<void> {
    // Signing in may restart the app and lose this call, so the wish is stored first. With a
    // restart, the effect in the constructor picks it up; without one, this call goes on by
    // itself.
    if (!this.account.isAuthenticated()) {
      keepWantedTicket(category);
      const isSignedIn = await this.account.signIn();
      // This page opens again with the account's own data, and goes on there.
      if (this.account.isRestarting) return;
      // No restart came, so the stored wish has to go, or the next visit to this screen would open
      // the dialog again.
      takeWantedTicket();
      if (!isSignedIn) return;
    }
    await openDialog(this.dialog, NewTicketDialogComponent, {
      data: category && { category },
      ariaLabel: 'Raise a support ticket',
    });
  }

  protected async openTicket(ticket: SupportTicket): Promise<void> {
    const hasChanged = await openDialog<boolean>(this.dialog, TicketDialogComponent, {
      data: { ticket },
      ariaLabel: `Ticket ${ticketReference(ticket.id)}`,
    });
    // The dialog closes with true only after a reply or a rating went through; otherwise the list
    // is left as it is.
    if (hasChanged) void this.store.load();
  }

  private loadOwnTickets(): void {
    void this.store.load();
    // Failing to mark the tickets as seen must not disturb the list, so the error is dropped.
    this.unread.markSeen().catch(() => undefined);
  }
}
