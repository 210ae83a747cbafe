import { Injectable, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { AppTemplateDefinition } from '#shared/records/app';
import type { ConnectorSummary, ConnectorTool } from '#shared/records/connector';
import type { DatabaseConnection, DatabaseTable } from '#shared/records/data-source';
import type { WorkflowSummary } from '#shared/records/workflow';

import { DOMAIN_STORES } from '../../../services/domain-stores';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { ProviderStore } from '../../../services/provider-store';
import { SettingsStore } from '../../../services/settings-store';

/** What came of reading the tables of a connection. */
export interface DatabaseContents {
  readonly tables: readonly DatabaseTable[];
  /** Why there are none. */
  readonly error?: string;
}

const UNKNOWN: DatabaseContents = { tables: [] };

/**
 * What steps can work with. Each list is read once, when the canvas opens: null until the answer is
 * there, and empty without one.
 */
@Injectable()
export class StepResources {
  private readonly ipc = inject(IpcClient);
  private readonly settings = inject(SettingsStore);
  private readonly providers = inject(ProviderStore);
  private readonly knowledge = inject(DOMAIN_STORES).knowledge;
  private readonly databases = signal<ReadonlyMap<string, DatabaseContents>>(new Map());
  private readonly underWay = new Set<string>();

  readonly connectors = signal<readonly ConnectorSummary[] | null>(null);
  readonly connectorTools = signal<readonly ConnectorTool[]>([]);
  readonly templates = signal<readonly AppTemplateDefinition[]>([]);
  readonly connections = signal<readonly DatabaseConnection[] | null>(null);
  /** The workflows that a step can run. The host of the canvas names them. */
  readonly workflows = signal<readonly WorkflowSummary[]>([]);

  /** What cannot be loaded stays empty: the workflow can be edited without. */
  async load(): Promise<void> {
    const orNone = <Item>(answer: Promise<readonly Item[]>) => answer.catch(() => []);
    await Promise.allSettled([
      this.settings.settings() ?? this.settings.load(),
      this.providers.loaded() || this.providers.load(),
      this.knowledge.load(),
      orNone(this.ipc.invoke(IPC.connectors.list)).then((list) => this.connectors.set(list)),
      orNone(this.ipc.invoke(IPC.connectors.tools)).then((list) => this.connectorTools.set(list)),
      orNone(this.ipc.invoke(IPC.apps.templatesList)).then((list) => this.templates.set(list)),
      orNone(this.ipc.invoke(IPC.dataSources.list)).then((list) => this.connections.set(list)),
    ]);
  }

  databaseOf(connectionId: string): DatabaseContents {
    return this.databases().get(connectionId) ?? UNKNOWN;
  }

  /** Reads the tables of a connection, unless they are known. After a failure it tries again. */
  async loadTables(connectionId: string): Promise<void> {
    const isKnown = this.databaseOf(connectionId).tables.length > 0;
    // A template names its connection only when the step runs.
    if (!connectionId || connectionId.includes('{{') || isKnown) return;
    if (this.underWay.has(connectionId)) return;
    this.underWay.add(connectionId);
    const contents = await this.ipc
      .invoke(IPC.dataSources.introspect, { connectionId })
      .then((tables): DatabaseContents => ({ tables }))
      .catch((error: unknown) => ({
        tables: [],
        error: failureText(error, 'The tables of this database could not be read.'),
      }));
    this.underWay.delete(connectionId);
    this.databases.update((known) => new Map(known).set(connectionId, contents));
  }
}
