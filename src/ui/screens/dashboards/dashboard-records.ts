import { Service, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { DashboardDefinition } from '#shared/dashboards/definition';
import { createDefaultDashboard } from '#shared/dashboards/new-dashboard';
import type { DashboardSummary, SampleInstallation } from '#shared/records/dashboard';

import { IpcClient } from '../../services/ipc-client';
import { LatestRequest } from '../../services/latest-request';

/** All dashboards that are stored, and what makes, copies and deletes them. */
@Service()
export class DashboardRecords {
  private readonly ipc = inject(IpcClient);
  private readonly request = new LatestRequest();
  private readonly summaries = signal<readonly DashboardSummary[]>([]);

  /** Last changed first. */
  readonly dashboards = this.summaries.asReadonly();
  /** Some samples could not be installed: people mend what was in the way, and try again. */
  readonly lacksSamples = signal(false);

  async load(): Promise<void> {
    const isLatest = this.request.begin();
    const dashboards = await this.ipc.invoke(IPC.dashboards.list, {});
    if (isLatest()) this.summaries.set(dashboards);
  }

  /** An empty one, unless there is something to begin with. */
  create(name: string, content: Partial<DashboardDefinition> = {}): Promise<DashboardDefinition> {
    const empty = createDefaultDashboard(name);
    const definition = { ...empty, ...content, id: empty.id };
    return this.change(() =>
      this.ipc.invoke(IPC.dashboards.upsert, { name, category: definition.category, definition }),
    );
  }

  duplicate(id: string): Promise<DashboardDefinition> {
    return this.change(() => this.ipc.invoke(IPC.dashboards.duplicate, { id }));
  }

  async remove(id: string): Promise<void> {
    await this.change(() => this.ipc.invoke(IPC.dashboards.delete, { id }));
  }

  /** The samples that are there already are made anew, unless somebody has changed them. */
  async installSamples(): Promise<SampleInstallation> {
    const installation = await this.change(() => this.ipc.invoke(IPC.dashboards.installSamples));
    this.lacksSamples.set(installation.failures.length > 0);
    return installation;
  }

  /** What is done is done, also when the list cannot be read after it. */
  private async change<Result>(act: () => Promise<Result>): Promise<Result> {
    const result = await act();
    await this.load().catch(() => undefined);
    return result;
  }
}
