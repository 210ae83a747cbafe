import { Injectable, computed, inject } from '@angular/core';

import { providersReadyFor } from '../../../kit/agent/agent-providers';
import { BuildHistoryStore } from '../../../services/build-history-store';
import { ProviderStore } from '../../../services/provider-store';

/** The agents that can build projects, as they are while a dialog offers them. */
@Injectable()
export class BuildAgents {
  private readonly store = inject(ProviderStore);
  private readonly records = inject(BuildHistoryStore);

  readonly providers = this.store.providers;
  readonly loading = this.store.loading;
  /** What models did in builds on this machine; null until that is known. */
  readonly history = this.records.history;
  /** With those of their models that may build. */
  readonly codingProviders = computed(() =>
    providersReadyFor(this.providers(), 'project_build', this.providers()),
  );

  constructor() {
    // Without them the dialog shows what is known already.
    this.store.load().catch(() => undefined);
    this.records.load().catch(() => undefined);
  }

  /** Reads what has become of the agents. */
  reload(): Promise<void> {
    return this.store.load();
  }
}
