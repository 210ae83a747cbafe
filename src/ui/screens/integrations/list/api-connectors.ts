import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ConnectorUsage } from '#shared/connectors/connector-references';
import type { ConnectorCategory } from '#shared/records/app';
import type { ConnectorProvenanceStatus } from '#shared/records/connector-package';
import type { ApiIntegration, OAuthConnectionStatus } from '#shared/records/integration';
import { counted } from '#shared/text/counted';

import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';

const NOT_LOADED = 'Integrations could not be loaded. Check the desktop service and try again.';
const KEPT =
  'The latest integrations could not be refreshed. Previously loaded definitions remain available.';

/** How often it is asked whether a user who signs in is done with it. */
const ASK_EVERY_MS = 1500;

/** The APIs that are connected, with what else is known of them. */
@Injectable()
export class ApiConnectors {
  private readonly ipc = inject(IpcClient);
  private readonly request = new LatestRequest();
  private readonly owner = inject(DestroyRef);
  private timer: ReturnType<typeof setTimeout> | undefined;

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

  constructor() {
    this.owner.onDestroy(() => clearTimeout(this.timer));
  }

  /** Answers a sentence about what could not be read, if anything. */
  async load(): Promise<string | void> {
    const isLatest = this.request.begin();
    let integrations;
    try {
      integrations = await this.ipc.invoke(IPC.integrations.list);
    } catch {
      throw new Error(this.integrations().length > 0 ? KEPT : NOT_LOADED);
    }
    // With the connectors: nobody shall see as ready what waits for a sign-in.
    const before = this.signIns();
    const signIns = await this.readSignIns(integrations);
    if (!isLatest()) return;
    this.integrations.set(integrations);
    void this.loadUsages();
    void this.loadInstallations();
    void this.loadCategories();
    // What was noted while these were read is newer.
    const noted = [...this.signIns()].filter(([id, status]) => before.get(id) !== status);
    this.keepSignIns(new Map([...signIns, ...noted]));
    const missing = [...signIns.values()].filter((status) => status === null).length;
    if (missing === 0) return;
    return `${counted(missing, 'OAuth connection status')} could not be refreshed. Integration definitions remain available.`;
  }

  async readSignIn(id: string): Promise<OAuthConnectionStatus> {
    const status = await this.ipc.invoke(IPC.integrations.oauthStatus, { id });
    this.noteSignIn(status);
    return status;
  }

  noteSignIn(status: OAuthConnectionStatus): void {
    this.keepSignIns(new Map(this.signIns()).set(status.integrationId, status));
  }

  /** A user who signs in does so in the browser: what comes of it has to be asked for. */
  private keepSignIns(signIns: ReadonlyMap<string, OAuthConnectionStatus | null>): void {
    this.signIns.set(signIns);
    clearTimeout(this.timer);
    const pending = [...signIns].filter(([, status]) => status?.state === 'connecting');
    if (pending.length === 0 || this.owner.destroyed) return;
    this.timer = setTimeout(() => {
      const read = pending.map(([id]) => this.readSignIn(id));
      // A question that fails is asked again.
      void Promise.all(read).catch(() => this.keepSignIns(this.signIns()));
    }, ASK_EVERY_MS);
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
