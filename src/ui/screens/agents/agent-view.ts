import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { AnswerOf } from '#shared/commands/commands';
import type { ProviderStats, ProviderTestResult } from '#shared/records/provider';

import { resolveViewState } from '../../kit/page/view-state';
import { tickingClock } from '../../kit/small/ticking-clock';
import { failureText } from '../../services/failure-text';
import { IpcClient } from '../../services/ipc-client';
import { LatestRequest } from '../../services/latest-request';
import { ProviderStore } from '../../services/provider-store';
import type { Agent } from './agent-texts';

/** Agents at work call their models many times a second: the figures follow at this pace. */
const STATS_PACE_MS = 1000;

const NO_ACTIVITY = { runs: 0, tokensTotal: 0, errors: 0, rateLimits: 0 };

/** What the page shows of the agents, and what the user ticked and opened. It lives as long as the page. */
@Injectable()
export class AgentView {
  private readonly store = inject(ProviderStore);
  private readonly ipc = inject(IpcClient);
  private readonly configurationRequest = new LatestRequest();
  private readonly statsRequest = new LatestRequest();

  readonly agents = computed<readonly Agent[]>(() => this.store.providers());
  readonly now = tickingClock();

  readonly initialLoading = signal(true);
  readonly refreshing = signal(false);
  readonly loadError = signal('');
  /** The last load failed, and what was there before still shows. */
  readonly partialError = signal('');
  readonly stats = signal<AnswerOf<typeof IPC.agent.stats> | undefined>(undefined);
  readonly statsError = signal('');

  readonly testResults = signal<Readonly<Record<string, ProviderTestResult>>>({});
  readonly selectedIds = signal<ReadonlySet<string>>(new Set());
  /** Agents whose card shows all of their models. */
  readonly expandedModels = signal<ReadonlySet<string>>(new Set());

  readonly isBusy = computed(() => this.initialLoading() || this.refreshing());
  readonly totals = computed(() => this.stats()?.totals ?? NO_ACTIVITY);
  readonly allSelected = computed(
    () => this.agents().length > 0 && this.agents().every(({ id }) => this.selectedIds().has(id)),
  );
  readonly managedByOrganization = computed(() =>
    this.agents().some((agent) => agent.managedByOrganization),
  );
  readonly managingOrganization = computed(
    () =>
      this.agents().find((agent) => agent.managedByOrganization)?.organizationName ||
      'your organization',
  );
  readonly collectionState = computed(() => {
    const total = this.agents().length;
    const loading = this.initialLoading();
    const loadFailed = this.loadError() !== '';
    return resolveViewState({ loading, loadFailed, total, filtered: total });
  });

  private readonly statsById = computed(
    () => new Map((this.stats()?.providers ?? []).map((row) => [row.id, row])),
  );

  constructor() {
    let next: ReturnType<typeof setTimeout> | undefined;
    // It follows every call of a model.
    const stopListening = this.ipc.on(IPC_EVENTS.costQualityUpdated, () => {
      next ??= setTimeout(() => {
        next = undefined;
        void this.refreshStats();
      }, STATS_PACE_MS);
    });
    inject(DestroyRef).onDestroy(() => {
      stopListening();
      clearTimeout(next);
      this.configurationRequest.begin();
      this.statsRequest.begin();
    });
  }

  /** None for an agent that has not worked yet. */
  statsFor(id: string): ProviderStats | undefined {
    return this.statsById().get(id);
  }

  async refresh(): Promise<void> {
    await Promise.all([this.refreshConfiguration(), this.refreshStats()]);
  }

  async refreshConfiguration(): Promise<void> {
    const isLatest = this.configurationRequest.begin();
    const keepsList = this.agents().length > 0;
    this.initialLoading.set(!keepsList);
    this.refreshing.set(keepsList);
    this.loadError.set('');
    this.partialError.set('');
    try {
      await this.store.load();
      if (isLatest()) this.reconcileProviderState();
    } catch (error) {
      if (isLatest()) this.tellFailedLoad(failureText(error, 'Could not load configured agents.'));
    } finally {
      if (isLatest()) {
        this.initialLoading.set(false);
        this.refreshing.set(false);
      }
    }
  }

  async refreshStats(): Promise<void> {
    const isLatest = this.statsRequest.begin();
    try {
      const stats = await this.ipc.invoke(IPC.agent.stats);
      if (!isLatest()) return;
      this.stats.set(stats);
      this.statsError.set('');
    } catch (error) {
      const reason = failureText(error, 'Agent activity could not be read.');
      if (isLatest()) this.statsError.set(reason);
    }
  }

  /** Forgets what belonged to agents that are gone. */
  reconcileProviderState(): void {
    const listed = new Set(this.agents().map(({ id }) => id));
    for (const ids of [this.selectedIds, this.expandedModels]) {
      ids.update((known) => new Set([...known].filter((id) => listed.has(id))));
    }
    this.testResults.update((results) =>
      Object.fromEntries(Object.entries(results).filter(([id]) => listed.has(id))),
    );
  }

  toggleSelection(id: string): void {
    this.selectedIds.update((ids) => toggled(ids, id));
  }

  toggleAll(): void {
    this.selectedIds.set(new Set(this.allSelected() ? [] : this.agents().map(({ id }) => id)));
  }

  toggleModels(id: string): void {
    this.expandedModels.update((ids) => toggled(ids, id));
  }

  private tellFailedLoad(reason: string): void {
    const kept =
      'Showing saved agent configuration because the latest state could not be refreshed.';
    if (this.agents().length > 0) this.partialError.set(`${kept} ${reason}`);
    else this.loadError.set(reason);
  }
}

function toggled(ids: ReadonlySet<string>, id: string): ReadonlySet<string> {
  return ids.has(id) ? new Set([...ids].filter((each) => each !== id)) : new Set([...ids, id]);
}
