import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { isKeyRefusal } from '#shared/ai/failure-class';
import { providerLabel } from '#shared/ai/provider-label';
import { IPC, IPC_EVENTS } from '#shared/channels';
import type { AnswerOf } from '#shared/commands/commands';
import type { ProviderStats, ProviderTestResult } from '#shared/records/provider';

import { Collection } from '../../kit/collection/collection';
import { tickingClock } from '../../kit/small/ticking-clock';
import { AccountSessionService } from '../../services/account-session';
import { failureText } from '../../services/failure-text';
import { IpcClient } from '../../services/ipc-client';
import { LatestRequest } from '../../services/latest-request';
import { ProviderStore } from '../../services/provider-store';
import type { Agent } from './agent-texts';

/** Agents at work call their models many times a second: the figures follow at this pace. */
const STATS_PACE_MS = 1000;

const NO_ACTIVITY = { runs: 0, tokensTotal: 0, errors: 0, rateLimits: 0 };

/** What the page shows of the agents, and what the user ticked. */
@Injectable()
export class AgentView extends Collection<Agent> {
  private readonly ipc = inject(IpcClient);
  private readonly statsRequest = new LatestRequest();

  readonly now = tickingClock();
  readonly stats = signal<AnswerOf<typeof IPC.agent.stats> | undefined>(undefined);
  readonly statsError = signal('');

  readonly testResults = signal<Readonly<Record<string, ProviderTestResult>>>({});

  readonly totals = computed(() => this.stats()?.totals ?? NO_ACTIVITY);
  private readonly organization = inject(AccountSessionService).organization;
  private readonly managed = computed(() =>
    this.records().find((agent) => agent.managedByOrganization),
  );
  /** Also by one that has not set up any agent yet. */
  readonly managedByOrganization = computed(
    () => this.organization()?.inOrganization === true || this.managed() !== undefined,
  );
  readonly managingOrganization = computed(
    () =>
      this.organization()?.organizationName ||
      this.managed()?.organizationName ||
      'your organization',
  );
  private readonly statsById = computed(
    () => new Map((this.stats()?.providers ?? []).map((row) => [row.id, row])),
  );

  /** Whether any agent may get to work: nothing is known against it. */
  readonly hasAccepted = computed(() => this.records().some(({ id }) => !this.isRefused(id)));

  constructor() {
    const store = inject(ProviderStore);
    super({
      noun: 'agent',
      records: store.providers,
      identify: ({ id }) => id,
      nameOf: providerLabel,
      filters: {},
      load: async () => {
        try {
          await store.load();
        } catch (error) {
          const reason = failureText(error, 'Could not load configured agents.');
          throw new Error(store.providers().length > 0 ? `${KEPT} ${reason}` : reason);
        }
      },
    });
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
      this.statsRequest.begin();
    });
  }

  /** None for an agent that has not worked yet. */
  statsFor(id: string): ProviderStats | undefined {
    return this.statsById().get(id);
  }

  /**
   * The service does not accept the agent's key: by the last test, or by the last call of an agent
   * that never got an answer.
   */
  isRefused(id: string): boolean {
    const result = this.testResults()[id];
    if (result) return !result.ok && isKeyRefusal(result.message ?? '');
    const { runs = 0, recentErrors = [] } = this.statsFor(id) ?? {};
    return runs === 0 && isKeyRefusal(recentErrors[0]?.message ?? '');
  }

  override async refresh(): Promise<void> {
    await Promise.all([super.refresh(), this.refreshStats()]);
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
}

const KEPT = 'Showing saved agent configuration because the latest state could not be refreshed.';
