/*
 * Holds the support ticket list for the window and makes the calls about single tickets. Page,
 * filters, totals and rows sit in private signals that are exposed read-only; a change of filter
 * or page is written there first, and load then builds its request from them. Messages, replies
 * and ratings go straight over IPC and leave this state alone.
 */
import { Service, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type {
  SupportMessage,
  SupportTicket,
  TicketCategory,
  TicketRating,
  TicketStatus,
} from '#shared/records/support-ticket';

import { failureText } from '../../services/failure-text';
import { IpcClient } from '../../services/ipc-client';
import { LatestRequest } from '../../services/latest-request';

const PAGE_SIZE = 10;

/** An empty text filters nothing. */
interface TicketFilters {
  readonly status: TicketStatus | '';
  readonly category: TicketCategory | '';
  readonly query: string;
}

const NO_FILTERS: TicketFilters = { status: '', category: '', query: '' };

export interface TicketDraft {
  readonly title: string;
  readonly category: TicketCategory;
  readonly description: string;
  readonly includeDiagnostics: boolean;
  readonly attachmentPaths: string[];
}

/** The user's support tickets, a page at a time. Filters and page stay while the window is open. */
@Service()
export class SupportStore {
  private readonly ipc = inject(IpcClient);
  private readonly requests = new LatestRequest();
  private readonly state = {
    tickets: signal<readonly SupportTicket[]>([]),
    page: signal(0),
    totalItems: signal(0),
    totalPages: signal(0),
    loading: signal(false),
    error: signal(''),
    filters: signal(NO_FILTERS),
  };

  readonly tickets = this.state.tickets.asReadonly();
  /** From 0. */
  readonly page = this.state.page.asReadonly();
  /** How many tickets the filters leave. */
  readonly totalItems = this.state.totalItems.asReadonly();
  readonly totalPages = this.state.totalPages.asReadonly();
  readonly loading = this.state.loading.asReadonly();
  readonly error = this.state.error.asReadonly();
  readonly filters = this.state.filters.asReadonly();
  readonly hasFilters = computed(() => {
    const { status, category, query } = this.filters();
    return status !== '' || category !== '' || query.trim() !== '';
  });
  /**
   * On page 2 with 25 tickets, 20 come before, so this reads “21–25 of 25”. It is empty when there
   * are none.
   */
  readonly range = computed(() => {
    const before = this.page() * PAGE_SIZE;
    const total = this.totalItems();
    return total === 0 ? '' : `${before + 1}–${Math.min(before + PAGE_SIZE, total)} of ${total}`;
  });

  /** In the background, a failure leaves the list as it is. */
  async load({ background = false } = {}): Promise<void> {
    // A background read would make the running load outdated and drop its answer, and its own
    // failure would stay silent.
    if (background && this.loading()) return;
    const isLatest = this.requests.begin();
    if (!background) {
      this.state.loading.set(true);
      this.state.error.set('');
    }
    try {
      const { status, category, query } = this.filters();
      const answer = await this.ipc.invoke(IPC.support.listTickets, {
        ...(status && { status }),
        ...(category && { category }),
        ...(query.trim() && { query: query.trim() }),
        page: this.page(),
        size: PAGE_SIZE,
      });
      if (!isLatest()) return;
      this.state.totalItems.set(answer.totalItems);
      this.state.totalPages.set(answer.totalPages);
      // The last page may have gone since the user was there.
      if (this.page() > 0 && this.page() >= answer.totalPages) {
        // If the user is on page 2 and only two pages are left, this moves to page 1 and reads
        // again; with none left it moves to 0. The inner load is then the latest request, so it is
        // the one that ends the loading state.
        this.state.page.set(Math.max(0, answer.totalPages - 1));
        await this.load();
        return;
      }
      this.state.tickets.set(answer.items);
      this.state.error.set('');
    } catch (error) {
      // An outdated request must not wipe the rows of a newer one, whether it succeeded or failed.
      if (!isLatest() || background) return;
      this.state.tickets.set([]);
      this.state.totalItems.set(0);
      this.state.totalPages.set(0);
      this.state.error.set(failureText(error, 'Your tickets could not be loaded.'));
    } finally {
      // An outdated request leaves the flag alone, because a newer one may still be running.
      if (isLatest()) this.state.loading.set(false);
    }
  }

  async applyFilters(changes: Partial<TicketFilters>): Promise<void> {
    // Only the filters named in the changes are replaced. The page goes back to 0, since the old
    // one may not exist in the new selection.
    this.state.filters.update((filters) => ({ ...filters, ...changes }));
    this.state.page.set(0);
    await this.load();
  }

  clearFilters(): Promise<void> {
    return this.applyFilters(NO_FILTERS);
  }

  async goToPage(wanted: number): Promise<void> {
    // Keeps the page within what exists: with three pages, 7 becomes 2 and -1 becomes 0. Without
    // any pages it is 0.
    const page = Math.min(Math.max(0, wanted), Math.max(0, this.totalPages() - 1));
    if (page === this.page()) return;
    this.state.page.set(page);
    await this.load();
  }

  async create(draft: TicketDraft): Promise<SupportTicket> {
    const ticket = await this.ipc.invoke(IPC.support.createTicket, draft);
    // Goes back to the first page but keeps the filters, so the new ticket may not be among the
    // rows.
    this.state.page.set(0);
    await this.load();
    return ticket;
  }

  messages(id: string): Promise<readonly SupportMessage[]> {
    return this.ipc.invoke(IPC.support.listMessages, { id });
  }

  reply(id: string, content: string): Promise<SupportMessage> {
    return this.ipc.invoke(IPC.support.reply, { id, content });
  }

  rating(id: string): Promise<TicketRating | null> {
    return this.ipc.invoke(IPC.support.getRating, { id });
  }

  async rate(id: string, score: number, comment: string | null): Promise<void> {
    await this.ipc.invoke(IPC.support.submitRating, { id, score, ces: null, comment });
  }
}
