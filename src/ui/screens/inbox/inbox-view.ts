/*
 * Gathers approvals, failures, MCP requests, agent issues and credential issues into signals for
 * the inbox. Work items and MCP requests are fetched and held here, while the rest is read from
 * the task store and the lifecycle service. A refresh loads all sources at once, and two events
 * reload their own part in between. Everything shown is computed from these signals, so a load
 * only has to set its list.
 */
import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { HumanWorkItemView } from '#shared/records/human-work';
import type { McpElicitation } from '#shared/records/mcp-server';
import type { PendingWorkflowApproval, Task } from '#shared/records/task';

import { compareTexts } from '../../services/compare-texts';
import { type InboxCategory, InboxLifecycleService } from '../../services/inbox-lifecycle';
import { IpcClient } from '../../services/ipc-client';
import { LatestRequest } from '../../services/latest-request';
import { TaskStore } from '../../services/task-store';

/**
 * Caps the count as well as the list: with 130 failures the card says 100.
 */
const MOST_FAILURES = 100;
const MOST_DECISIONS = 20;

/** A decision that a run waits for, with what is known about it. */
export interface InboxApproval extends PendingWorkflowApproval {
  /**
   * Undefined if the task store doesn't hold the run.
   */
  readonly task?: Task;
  /**
   * The first work item that either has the id named by the approval or is still pending for the
   * same task. The status check keeps an older, settled item of that task from being matched by
   * task alone.
   */
  readonly work?: HumanWorkItemView;
}

/** What waits for the user, from all its sources. It lives as long as the page. */
@Injectable()
export class InboxView {
  private readonly ipc = inject(IpcClient);
  private readonly tasks = inject(TaskStore);
  private readonly lifecycle = inject(InboxLifecycleService);
  /**
   * One tracker for each list, so a new request for one doesn't make a running answer for the
   * other stale.
   */
  private readonly workRequest = new LatestRequest();
  private readonly mcpRequest = new LatestRequest();

  readonly filter = signal<InboxCategory>('all');
  /**
   * True from the start, so a page that hasn't loaded yet can be told from an empty inbox.
   */
  readonly loading = signal(true);
  readonly refreshing = signal(false);
  /** Whether the latest refresh missed something. */
  readonly partialFailure = signal(false);
  /**
   * Holds items of every status: approvals look up their work here, and the settled ones make up
   * the recent decisions.
   */
  private readonly workItems = signal<readonly HumanWorkItemView[]>([]);
  readonly mcpElicitations = signal<readonly McpElicitation[]>([]);

  /** What runs out first comes first. */
  readonly approvals = computed((): readonly InboxApproval[] =>
    [...this.tasks.pendingApprovals().values()]
      .map((approval) => ({
        ...approval,
        task: this.tasks.tasks().find(({ id }) => id === approval.taskId),
        work: this.workItems().find(
          ({ id, taskId, status }) =>
            id === approval.workItemId || (taskId === approval.taskId && status === 'pending'),
        ),
      }))
      .sort((one, other) => one.expiresAt - other.expiresAt),
  );
  /**
   * Copied first because `sort` works in place and would reorder the list of the store. The
   * arguments are swapped to put the latest update first.
   */
  readonly failures = computed(() =>
    [...this.tasks.failures()]
      .sort((one, other) => compareTexts(other.updatedAt, one.updatedAt))
      .slice(0, MOST_FAILURES),
  );
  readonly agentIssues = this.lifecycle.agentIssues;
  readonly credentialIssues = this.lifecycle.credentialIssues;
  /**
   * `filter` already returns a new array, so sorting it leaves `workItems` as it is.
   */
  readonly recentResolvedWork = computed(() =>
    this.workItems()
      .filter(({ status }) => status !== 'pending')
      .sort((one, other) => compareTexts(other.updatedAt, one.updatedAt))
      .slice(0, MOST_DECISIONS),
  );
  readonly counts = computed((): Record<InboxCategory, number> => {
    const counts = {
      approvals: this.approvals().length,
      failures: this.failures().length,
      mcp: this.mcpElicitations().length,
      agents: this.agentIssues().length,
      credentials: this.credentialIssues().length,
    };
    // Summed before `all` joins the record, so the total doesn't count itself: 2 approvals, 3
    // failures and 1 agent issue give 6.
    const all = Object.values(counts).reduce((total, count) => total + count, 0);
    return { all, ...counts };
  });

  constructor() {
    const owner = inject(DestroyRef);
    // The page goes on with what it has; the next event or refresh tries again.
    const listen = (load: () => Promise<unknown>) => () => void load().catch(() => undefined);
    // `on` returns the function that ends the subscription, and it runs when the page goes.
    // Without it the listeners would outlive this instance.
    owner.onDestroy(
      this.ipc.on(
        IPC_EVENTS.humanWorkUpdated,
        // A new due date is the time at which the approval ends.
        listen(() => Promise.all([this.loadWorkItems(), this.tasks.syncPendingApprovals()])),
      ),
    );
    owner.onDestroy(
      this.ipc.on(
        IPC_EVENTS.mcpElicitationUpdated,
        listen(() => this.loadElicitations()),
      ),
    );
  }

  /**
   * With the filter at `all` every category passes, otherwise only the chosen one.
   */
  show(category: InboxCategory): boolean {
    return this.filter() === 'all' || this.filter() === category;
  }

  /**
   * A quiet refresh shows what the window knows already, as soon as the rest has its place: nothing
   * moves under the pointer.
   */
  async refresh({ quiet = false } = {}): Promise<void> {
    // A call during a running refresh returns at once and doesn't wait for that refresh to finish.
    if (this.refreshing()) return;
    this.refreshing.set(true);
    if (!quiet) this.loading.set(true);
    // Started once and awaited in two places below, so a quiet refresh doesn't request these lists
    // twice.
    const own = [this.loadWorkItems(), this.loadElicitations()];
    // Ends the loading state once both own lists have settled, even if the task store or the
    // lifecycle service still takes longer.
    if (quiet) void Promise.allSettled(own).then(() => this.loading.set(false));
    // `allSettled` waits for all four and doesn't reject, so one failing source neither hides the
    // others nor leaves the flags below set.
    const loads = await Promise.allSettled([this.tasks.load(), this.lifecycle.refresh(), ...own]);
    this.partialFailure.set(loads.some(({ status }) => status === 'rejected'));
    this.loading.set(false);
    this.refreshing.set(false);
  }

  /**
   * A failure goes to the caller and leaves the former list in place.
   */
  async loadWorkItems(): Promise<void> {
    // Has to come before the request. If a second load begins while the first is waiting, the
    // first answer is dropped, even if it arrives last.
    const isLatest = this.workRequest.begin();
    const items = await this.ipc.invoke(IPC.humanWork.list);
    if (isLatest()) this.workItems.set(items);
  }

  private async loadElicitations(): Promise<void> {
    const isLatest = this.mcpRequest.begin();
    const requests = await this.ipc.invoke(IPC.mcp.elicitations);
    if (isLatest()) {
      // Only pending requests are kept, so `counts` can take the length as it is.
      this.mcpElicitations.set(requests.filter(({ status }) => status === 'pending'));
    }
  }
}
