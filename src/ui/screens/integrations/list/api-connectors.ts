import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ConnectorUsage } from '#shared/connectors/connector-references';
import type { ConnectorCategory } from '#shared/records/app';
import type { ConnectorProvenanceStatus } from '#shared/records/connector-package';
import type { ApiIntegration, OAuthConnectionStatus } from '#shared/records/integration';

import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';

const NOT_LOADED = 'Integrations could not be loaded. Check the desktop service and try again.';
const KEPT =
  'The latest integrations could not be refreshed. Previously loaded definitions remain available.';

/** The APIs that are connected, with what else is known of them. */
@Injectable()
export class ApiConnectors {
  private readonly ipc = inject(IpcClient);
  private readonly request = new LatestRequest();

  readonly integrations = signal<readonly ApiIntegration[]>([]);
  /** By the connector's id. Null where it could not be read. */
  readonly signIns = signal<ReadonlyMap<string, OAuthConnectionStatus | null>>(new Map());
  readonly categories = signal<readonly ConnectorCategory[]>([]);
  readonly defaultCategory = computed(
    () => this.categories().find(({ isDefault }) => isDefault)?.name ?? 'Imported APIs',
  );
  /** Of those that were installed from a manifest. */
  readonly installations = signal<readonly ConnectorProvenanceStatus[]>([]);
  readonly usages = signal<Readonly<Record<string, readonly ConnectorUsage[]>> | undefined>(
    undefined,
  );

  /** Answers a sentence about what could not be read, if anything. */
  async load(): Promise<string | void> {
    const isLatest = this.request.begin();
    let integrations;
    try {
      integrations = await this.ipc.invoke(IPC.integrations.list);
    } catch {
      throw new Error(this.integrations().length > 0 ? KEPT : NOT_LOADED);
    }
    if (!isLatest()) return;
    this.integrations.set(integrations);
    void this.loadUsages();
    void this.loadInstallations();
    void this.loadCategories();
    const signIns = await this.readSignIns(integrations);
    if (!isLatest()) return;
    this.signIns.set(signIns);
    const missing = [...signIns.values()].filter((status) => status === null).length;
    if (missing === 0) return;
    return `${missing} OAuth connection status${missing === 1 ? '' : 'es'} could not be refreshed. Integration definitions remain available.`;
  }

  private async readSignIns(integrations: readonly ApiIntegration[]) {
    const managed = integrations.filter(({ authType }) => authType === 'oauth2');
    const read = managed.map(async ({ id }) => {
      const status = await this.ipc.invoke(IPC.integrations.oauthStatus, { id }).catch(() => null);
      return [id, status] as const;
    });
    return new Map(await Promise.all(read));
  }

  /** The card of a connector does without them. */
  private async loadUsages(): Promise<void> {
    const usages = await this.ipc
      .invoke(IPC.connectors.usages, { kind: 'api' })
      .catch(() => undefined);
    if (usages) this.usages.set(usages);
  }

  private async loadCategories(): Promise<void> {
    const categories = await this.ipc
      .invoke(IPC.integrations.categoriesList)
      .catch(() => undefined);
    if (categories) this.categories.set(categories);
  }

  private async loadInstallations(): Promise<void> {
    const installations = await this.ipc
      .invoke(IPC.integrations.connectorProvenanceList)
      .catch(() => []);
    this.installations.set(installations);
  }
}
