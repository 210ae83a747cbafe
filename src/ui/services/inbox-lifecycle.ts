/*
 * Gathers approvals and failures from the task store, and agent and credential issues that it
 * loads itself, and gives each an id. What is unread follows from comparing these ids with a set
 * of seen ones, which is held in a signal and written to storage. The computed values follow the
 * task store by themselves, but agents and credentials change only with `refresh`. Requests of MCP
 * servers take part only through the ids that a caller passes in.
 */
import { Service, computed, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { OAuthConnectionStatus } from '#shared/records/integration';
import type { ProviderStats } from '#shared/records/provider';

import { type CredentialIssue, credentialIssues } from './credential-issues';
import { IpcClient } from './ipc-client';
import { readStored, writeStored } from './stored-value';
import { TaskStore } from './task-store';

export type InboxCategory = 'all' | 'approvals' | 'failures' | 'agents' | 'credentials' | 'mcp';

const SEEN_KEY = 'qx_inbox_seen_items';
/**
 * Keeps the stored list from growing without end. The ids added first are dropped first.
 */
const MOST_SEEN = 2000;

/**
 * What needs the user's attention, and which of it the user has seen. An item that changes gets a
 * new id, and so counts as unread again.
 */
@Service()
export class InboxLifecycleService {
  private readonly ipc = inject(IpcClient);
  private readonly tasks = inject(TaskStore);
  /**
   * Only this class can write these signals. Others get the read-only views below.
   */
  private readonly state = {
    credentialIssues: signal<readonly CredentialIssue[]>([]),
    agentIssues: signal<readonly ProviderStats[]>([]),
    seen: signal<ReadonlySet<string>>(new Set(readSeen())),
  };
  /**
   * Set only while a load runs.
   */
  private pendingRefresh: Promise<void> | undefined;

  /** Connected services whose sign-in needs the user. */
  readonly credentialIssues = this.state.credentialIssues.asReadonly();
  /** Agents with recent errors or rate limits, the worst first. */
  readonly agentIssues = this.state.agentIssues.asReadonly();
  /**
   * A set keeps the order in which ids were added, and the trimming in `markAsSeen` relies on it.
   */
  readonly seenItemIds = this.state.seen.asReadonly();

  /**
   * An id holds what makes an item count as changed: an agent that goes from 1 error to 2 gets a
   * new one. An approval has only its task id, so the constructor deals with repeated requests.
   */
  private readonly itemIds = computed(() => ({
    approvals: [...this.tasks.pendingApprovals().keys()].map((taskId) => `approval:${taskId}`),
    failures: this.tasks.failures().map(({ id, updatedAt }) => `failure:${id}:${updatedAt}`),
    agents: this.agentIssues().map(
      ({ id, providerName, errors, rateLimits }) =>
        `agent:${id || providerName}:${errors}:${rateLimits}`,
    ),
    credentials: this.credentialIssues().map(({ id }) => id),
  }));
  /** Requests of MCP servers are not among them: only the inbox page knows these. */
  readonly currentItemIds = computed(() => Object.values(this.itemIds()).flat());
  readonly unreadCount = computed(
    () => this.currentItemIds().filter((id) => !this.seenItemIds().has(id)).length,
  );

  constructor() {
    // A run can ask again, for something else.
    this.ipc.on(IPC_EVENTS.workflowApprovalRequest, (approval) => {
      // The second request of a run has the same id as the first. Unless it is forgotten here, the
      // new question would count as seen.
      const asked = `approval:${approval?.taskId}`;
      if (this.seenItemIds().has(asked)) {
        this.keepSeen([...this.seenItemIds()].filter((id) => id !== asked));
      }
    });
  }

  /** Loads what the task store does not know. When a part fails, the others still show. */
  refresh(): Promise<void> {
    // Callers during a load share its promise, and its failure too. `finally` clears the field in
    // either case, so the next call after a failure loads again.
    this.pendingRefresh ??= this.loadAll().finally(() => (this.pendingRefresh = undefined));
    return this.pendingRefresh;
  }

  markAsSeen(ids: readonly string[]): void {
    const known = this.seenItemIds();
    const seen = new Set([...known, ...ids]);
    // Ids are only added here, so an equal size means that none was new, and neither the signal
    // nor the storage is touched.
    if (seen.size === known.size) return;
    // Cuts from the front: with 2000 known ids and one new, the oldest goes.
    this.keepSeen([...seen].slice(-MOST_SEEN));
  }

  markCategoryAsSeen(category: InboxCategory, mcpRequestIds: readonly string[] = []): void {
    // The prefix keeps these ids apart from those of the other categories in the one set of seen
    // items.
    const items = { ...this.itemIds(), mcp: mcpRequestIds.map((id) => `mcp:${id}`) };
    this.markAsSeen(category === 'all' ? Object.values(items).flat() : items[category]);
  }

  markAllAsSeen(mcpRequestIds?: readonly string[]): void {
    this.markCategoryAsSeen('all', mcpRequestIds);
  }

  /**
   * Each change to the seen items goes through here, so that the signal and the storage hold the
   * same list.
   */
  private keepSeen(ids: readonly string[]): void {
    this.state.seen.set(new Set(ids));
    writeStored(SEEN_KEY, ids);
  }

  private async loadAll(): Promise<void> {
    // Each part sets its own signal, and `allSettled` waits for both even if one fails. The error
    // comes only after that.
    const loads = await Promise.allSettled([this.loadCredentialIssues(), this.loadAgentIssues()]);
    if (loads.some(({ status }) => status === 'rejected')) {
      throw new Error('Some provider, credential, or marketplace inbox sources are unavailable.');
    }
  }

  private async loadCredentialIssues(): Promise<void> {
    const integrations = await this.ipc.invoke(IPC.integrations.list);
    const managed = integrations.filter(({ authType }) => authType === 'oauth2');
    // The answers keep the order of `managed`, so the index below finds the integration that
    // belongs to each.
    const answers = await Promise.allSettled(
      managed.map(({ id }) => this.ipc.invoke(IPC.integrations.oauthStatus, { id })),
    );
    const statuses = new Map<string, OAuthConnectionStatus>();
    for (const [index, { id }] of managed.entries()) {
      const answer = answers[index];
      if (answer?.status === 'fulfilled') statuses.set(id, answer.value);
    }
    // Comes before the error, so that issues from the statuses that did arrive are shown. An
    // integration whose status is missing gives no issue.
    this.state.credentialIssues.set(credentialIssues(integrations, statuses));
    if (statuses.size < managed.length) {
      throw new Error('Some managed OAuth statuses are unavailable.');
    }
  }

  private async loadAgentIssues(): Promise<void> {
    const { providers } = await this.ipc.invoke(IPC.agent.stats);
    // Both kinds weigh the same: 1 error and 2 rate limits make 3, which comes before a single
    // error.
    const trouble = ({ errors, rateLimits }: ProviderStats) => errors + rateLimits;
    this.state.agentIssues.set(
      providers
        .filter((agent) => trouble(agent) > 0)
        .sort((one, other) => trouble(other) - trouble(one)),
    );
  }
}

/**
 * Anything but a list counts as nothing seen. A longer list is cut to its latest entries on
 * reading too.
 */
function readSeen(): string[] {
  const stored = readStored(SEEN_KEY);
  return Array.isArray(stored) ? stored.slice(-MOST_SEEN) : [];
}
