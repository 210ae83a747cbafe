/*
 * Loads the integrations and the map of installed connectors once, on creation, and offers them as
 * signals that start out empty and change when both requests have ended.
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';

import { IpcClient } from '../../../../services/ipc-client';
import type { KnownIntegrations } from './integration-choice';

const NONE: KnownIntegrations = { integrations: [], byConnector: new Map() };

/** The imported APIs, as they were when the editor opened. Without an answer, there are none. */
@Injectable()
export class HttpIntegrations {
  private readonly ipc = inject(IpcClient);
  /**
   * Null means that no answer has come yet, which loading tells apart from an answer with empty
   * lists.
   */
  private readonly answer = signal<KnownIntegrations | null>(null);

  readonly loading = computed(() => this.answer() === null);
  readonly known = computed(() => this.answer() ?? NONE);

  constructor() {
    void this.load();
  }

  private async load(): Promise<void> {
    // Each request has its own catch, so one that fails does not cost the other its result, and
    // loading ends all the same.
    const [integrations, installed] = await Promise.all([
      this.ipc.invoke(IPC.integrations.list).catch(() => []),
      this.ipc.invoke(IPC.integrations.connectorProvenanceList).catch(() => []),
    ]);
    const byConnector = new Map(
      installed.map(({ connectorId, integrationId }) => [connectorId, integrationId]),
    );
    this.answer.set({ integrations, byConnector });
  }
}
