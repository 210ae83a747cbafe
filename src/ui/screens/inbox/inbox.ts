/*
 * Draws the inbox page and carries out what the user does on it. `InboxView` holds the loaded
 * records and the filter; the computed signals here turn them into a page state and into uniform
 * issue entries for the template. Creating the component starts the agent requests and a refresh.
 * `InboxView` and `WorkDraft` are provided by this component, so the panels inside it share one
 * instance with the page. Actions run inside `toasts.orTell`, under a title for the case that they
 * fail.
 */
import {
  Component,
  afterRenderEffect,
  computed,
  inject,
  signal,
  viewChild,
  viewChildren,
} from '@angular/core';
import { Router, RouterLink } from '@angular/router';

import { IPC } from '#shared/channels';
import type { McpElicitation } from '#shared/records/mcp-server';

import { ignoreSecondClick } from '../../kit/dialog/second-clicks';
import { IconComponent } from '../../kit/icon/icon';
import { CardsDirective } from '../../kit/list/cards';
import { drawInParts } from '../../kit/list/draw-in-parts';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { PageStateComponent } from '../../kit/page/page-state';
import { SkeletonComponent } from '../../kit/page/skeleton';
import { MomentPipe } from '../../kit/time/moment';
import { AgentRequestService } from '../../services/agent-requests';
import { type InboxCategory, InboxLifecycleService } from '../../services/inbox-lifecycle';
import { IpcClient } from '../../services/ipc-client';
import { TaskStore } from '../../services/task-store';
import { ToastService } from '../../services/toast';
import { ApprovalsSectionComponent } from './approvals-section';
import { CARDS, SECTIONS } from './categories';
import { StartOver } from '../tasks/dialogs/start-over';
import { InboxEntryComponent } from './inbox-entry';
import { InboxSectionComponent } from './inbox-section';
import { InboxView } from './inbox-view';
import { agentEntry, credentialEntry, failureEntry } from './issue-entries';
import { WorkDraft } from './work-draft';

/** How many entries of a category are drawn at once. */
const AT_ONCE = 12;

/** Everything that waits for the user or went wrong, in one place. */
@Component({
  selector: 'qx-inbox',
  imports: [
    ApprovalsSectionComponent,
    CardsDirective,
    MomentPipe,
    IconComponent,
    InboxEntryComponent,
    InboxSectionComponent,
    PageHeaderComponent,
    PageStateComponent,
    RouterLink,
    SkeletonComponent,
  ],
  providers: [InboxView, WorkDraft],
  templateUrl: './inbox.html',
  styleUrl: './inbox.css',
})
export default class InboxComponent {
  protected readonly view = inject(InboxView);
  private readonly lifecycle = inject(InboxLifecycleService);
  private readonly agentRequests = inject(AgentRequestService);
  private readonly ipc = inject(IpcClient);
  private readonly startOver = inject(StartOver);
  private readonly tasks = inject(TaskStore);
  private readonly toasts = inject(ToastService);

  /**
   * Has to stay above `cameFrom`: fields are initialised in order, and `openedFromHere()` already
   * reads the router.
   */
  private readonly router = inject(Router);
  /** The page that the user opened from here and comes back from, until its entry has the focus again. */
  private cameFrom = this.openedFromHere();
  private readonly drawnEntries = viewChildren(InboxEntryComponent);
  private readonly entries = viewChild<CardsDirective>('entries');

  protected readonly cards = CARDS;
  protected readonly sections = SECTIONS;
  protected readonly unread = this.lifecycle.unreadCount;
  /**
   * The order matters: an agent's request decides the state only when there is nothing else to
   * show. With three failures and one request the state is `content`; with the request alone it is
   * `asked`.
   */
  protected readonly state = computed(() => {
    if (this.view.loading()) return 'loading';
    if (this.view.counts().all > 0) return 'content';
    return this.agentRequests.pending().length > 0 ? 'asked' : 'empty';
  });

  /**
   * `as const` keeps each category a literal type instead of a plain string, as `view.show` needs
   * it.
   */
  protected readonly issues = computed(
    () =>
      [
        { category: 'failures', entries: this.view.failures().map(failureEntry) },
        { category: 'agents', entries: this.view.agentIssues().map(agentEntry) },
        { category: 'credentials', entries: this.view.credentialIssues().map(credentialEntry) },
      ] as const,
  );

  /**
   * The condition tells when enough is drawn: each category fits into the count or is hidden by
   * the filter. With 40 failures on show, 12 is not enough; with the failures hidden and the other
   * lists short, it is.
   */
  protected readonly drawnCount = drawInParts(AT_ONCE, (count) =>
    this.issues().every(
      ({ category, entries }) => entries.length <= count || !this.view.show(category),
    ),
  );

  protected readonly mcpMenu = [
    { id: 'cancel', label: 'Cancel operation', icon: 'cancel' },
  ] as const;
  /** The ids of the tasks that are on their way to another run. */
  protected readonly retrying = signal<ReadonlySet<string>>(new Set());

  constructor() {
    this.agentRequests.start();
    afterRenderEffect(() => {
      // Runs again whenever the drawn entries change, so an entry that is drawn late is still
      // found. The query parameters belong to the comparison because all credential entries link
      // to `/integrations` and differ only there.
      const former = this.drawnEntries().find(
        ({ link, queryParams }) =>
          this.router.createUrlTree(link(), { queryParams: queryParams() }).toString() ===
          this.cameFrom,
      );
      if (!former) return;
      // Forgotten after the first match, or a later change of the list would pull the focus back
      // to this entry.
      this.cameFrom = undefined;
      former.focus();
    });
    void this.view.refresh({ quiet: this.view.counts().all > 0 });
  }

  /**
   * The router has a current navigation only while it is navigating, so this works during the
   * creation of the page and not later. The previous navigation is the one that led to the page
   * being left; its address counts only if it was opened with `fromInbox` in its state.
   */
  private openedFromHere(): string | undefined {
    const former = this.router.currentNavigation()?.previousNavigation;
    return former?.extras.state?.['fromInbox'] ? former.finalUrl?.toString() : undefined;
  }

  /**
   * Starts again at 12. Otherwise a count that had grown to 40 would draw up to 40 entries of the
   * new category in one go.
   */
  protected selectFilter(category: InboxCategory): void {
    this.drawnCount.set(AT_ONCE);
    this.view.filter.set(category);
  }

  /** From the categories into what they show. */
  protected goToEntries(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    this.entries()?.focus();
  }

  protected markAllAsRead(): void {
    this.lifecycle.markAllAsSeen(this.view.mcpElicitations().map(({ id }) => id));
  }

  /**
   * The id is in `retrying` from before the confirmation until the end, so a second call for the
   * same task returns at once. Other tasks can be retried meanwhile.
   */
  protected async retry(id: string): Promise<void> {
    if (this.retrying().has(id)) return;
    ignoreSecondClick();
    this.retrying.update((ids) => new Set(ids).add(id));
    await this.toasts.orTell('Task Not Restarted', async () => {
      // Leaves only the callback, so a user who says no still gets the id removed from `retrying`
      // below.
      if (!(await this.startOver.isSure({ id }))) return;
      await this.tasks.retry(id);
      this.toasts.success('Task Restarted');
    });
    // Builds a new set, because a signal compares by reference and would not report a change
    // inside the old one.
    this.retrying.update((ids) => new Set([...ids].filter((each) => each !== id)));
  }

  protected async resolveMcp({ id }: McpElicitation, action: 'decline' | 'cancel'): Promise<void> {
    ignoreSecondClick();
    await this.toasts.orTell('Request Not Answered', async () => {
      // Success is told only after the call has resolved; the two actions differ just in the
      // payload and in this text.
      await this.ipc.invoke(IPC.mcp.resolveElicitation, { id, action });
      this.toasts.success(action === 'decline' ? 'Request Declined' : 'Operation Cancelled');
    });
  }
}
