/*
 * Keeps the database connections, their test results and their usages in signals, and fills them
 * over IPC. Loading sets the connections first and lets the usages follow on their own, while
 * tests run per connection and are stored by id. The sets and maps are replaced and not changed in
 * place, since a signal notifies its readers when it gets a new value.
 */
import { Injectable, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ConnectorUsage } from '#shared/connectors/connector-references';
import type { DatabaseConnection, DatabaseTest } from '#shared/records/data-source';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';

/** The saved connections to databases, and what their tests said. */
@Injectable()
export class DatabaseConnectors {
  private readonly ipc = inject(IpcClient);
  private readonly request = new LatestRequest();

  readonly connections = signal<readonly DatabaseConnection[]>([]);
  readonly usages = signal<Readonly<Record<string, readonly ConnectorUsage[]>> | undefined>(
    undefined,
  );
  /** By the connection's id, for as long as the page is open. */
  readonly tests = signal<ReadonlyMap<string, DatabaseTest>>(new Map());
  readonly testing = signal<ReadonlySet<string>>(new Set());

  async load(): Promise<void> {
    const isLatest = this.request.begin();
    const connections = await this.ipc.invoke(IPC.dataSources.list);
    // When a newer load has begun in the meantime, this answer is dropped, so a slow early reply
    // cannot overwrite a later one.
    if (!isLatest()) return;
    this.connections.set(connections);
    // Not awaited, so the list appears without waiting for the usages.
    void this.loadUsages();
  }

  async test({ id, updatedAt }: DatabaseConnection): Promise<void> {
    // One test per connection at a time. Different connections may be tested side by side, as the
    // set holds ids.
    if (this.testing().has(id)) return;
    this.testing.update((ids) => new Set(ids).add(id));
    // A rejected call is turned into a failed test with a latency of 0. That way the lines below
    // still run, and the id does not stay in the testing set for good.
    const test = await this.ipc.invoke(IPC.dataSources.test, { id }).catch((error: unknown) => ({
      ok: false as const,
      error: failureText(error, 'The connection could not be tested.'),
      latencyMs: 0,
    }));
    this.testing.update((ids) => new Set([...ids].filter((each) => each !== id)));
    // What was tested may have been changed since.
    const now = this.connections().find((each) => each.id === id);
    // A result is kept if the listed connection still has the updatedAt it was tested with. If it
    // was saved and reloaded during the test, or is gone from the list, the stamps differ and the
    // result is discarded.
    if (now?.updatedAt === updatedAt) this.tests.update((tests) => new Map(tests).set(id, test));
  }

  forgetTest(id: string): void {
    this.tests.update((tests) => new Map([...tests].filter(([each]) => each !== id)));
  }

  /**
   * A failure here is silent and leaves the earlier usages in place, or undefined if there were
   * none.
   */
  private async loadUsages(): Promise<void> {
    const usages = await this.ipc
      .invoke(IPC.connectors.usages, { kind: 'database' })
      .catch(() => undefined);
    if (usages) this.usages.set(usages);
  }
}
