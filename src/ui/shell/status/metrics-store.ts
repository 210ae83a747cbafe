import { Service, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { SystemHealth } from '#shared/channels/metrics';

import { IpcClient } from '../../services/ipc-client';

/** How the parts of the application are. The main process reports it every few seconds. */
@Service()
export class MetricsStore {
  private readonly ipc = inject(IpcClient);
  private readonly known = signal<SystemHealth | null>(null);
  private reports = 0;

  /** Null until the first report. */
  readonly health = this.known.asReadonly();

  constructor() {
    this.ipc.on(IPC_EVENTS.healthChanged, (health) => {
      this.reports++;
      this.known.set(health);
    });
  }

  /** Asks for the health now. A report that arrives meanwhile is newer than the answer. */
  async load(): Promise<void> {
    const { reports } = this;
    const health = await this.ipc.invoke(IPC.metrics.health);
    if (reports === this.reports) this.known.set(health);
  }
}
