import { Injectable, inject, signal } from '@angular/core';
import { Subject } from 'rxjs';

import { IPC } from '#shared/channels';
import type {
  MachineMemory,
  OllamaCatalogModel,
  OllamaRuntimeStatus,
} from '#shared/records/local-model';

import { IpcClient } from '../../../services/ipc-client';

/** Which runtime a command means. Without an address, the one that is configured. */
export interface RuntimeAddress {
  readonly baseUrl?: string;
  readonly headers?: Readonly<Record<string, string>>;
}

const UNREACHABLE: OllamaRuntimeStatus = { reachable: false, isLocalTarget: false };

/** The runtime of a panel: whether it answers, and which models it has or could have. */
@Injectable()
export class LocalRuntime {
  private readonly ipc = inject(IpcClient);
  private pendingCheck: Promise<void> | undefined;
  private pendingLoad: Promise<void> | undefined;
  private lastInstalled: readonly string[] = [];

  readonly address = signal<RuntimeAddress>({});
  /** Null until the first answer. */
  readonly health = signal<OllamaRuntimeStatus | null>(null);
  readonly checkingHealth = signal(false);
  readonly catalog = signal<readonly OllamaCatalogModel[]>([]);
  readonly loadingCatalog = signal(false);
  readonly memory = signal<Partial<MachineMemory>>({});
  /** The address that the catalogue is of. */
  readonly targetBaseUrl = signal('');
  /** The tags of the installed models, each time that they have changed. */
  readonly installedModels = new Subject<readonly string[]>();

  /** Turns to another runtime. What is still to come of the last one no longer counts. */
  connect(address: RuntimeAddress): void {
    this.address.set(address);
    this.health.set(null);
    this.catalog.set([]);
    this.pendingCheck = undefined;
    this.pendingLoad = undefined;
  }

  /** Who asks during a check gets its result. */
  checkHealth(): Promise<void> {
    return (this.pendingCheck ??= this.runCheck(this.address()));
  }

  /** The same for the catalogue. */
  loadCatalog(): Promise<void> {
    return (this.pendingLoad ??= this.runLoad(this.address()));
  }

  /** Reads the catalogue again, after something has changed. */
  async reloadCatalog(): Promise<void> {
    await this.pendingLoad;
    await this.loadCatalog();
  }

  private async runCheck(address: RuntimeAddress): Promise<void> {
    this.checkingHealth.set(true);
    const health = await this.ipc.invoke(IPC.ollama.checkHealth, address).catch(() => UNREACHABLE);
    if (address !== this.address()) return;
    this.health.set(health);
    if (health.reachable) await this.loadCatalog();
    if (address !== this.address()) return;
    this.checkingHealth.set(false);
    this.pendingCheck = undefined;
  }

  private async runLoad(address: RuntimeAddress): Promise<void> {
    this.loadingCatalog.set(true);
    const found = await this.ipc.invoke(IPC.ollama.getCatalog, address).catch(() => undefined);
    if (address !== this.address()) return;
    this.catalog.set(found?.models ?? []);
    if (found) {
      this.memory.set({ systemRamGb: found.systemRamGb, vramGb: found.vramGb });
      this.targetBaseUrl.set(found.targetBaseUrl);
      this.tellInstalled(found.models);
    }
    this.loadingCatalog.set(false);
    this.pendingLoad = undefined;
  }

  private tellInstalled(models: readonly OllamaCatalogModel[]): void {
    const tags = models.filter(({ isInstalled }) => isInstalled).map(({ tag }) => tag);
    if (tags.join() === this.lastInstalled.join()) return;
    this.lastInstalled = tags;
    this.installedModels.next(tags);
  }
}
