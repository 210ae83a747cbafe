import { Service, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { WorkflowSummary } from '#shared/records/workflow';

import { IpcClient } from './ipc-client';
import { LatestRequest } from './latest-request';

/** The workflows that tasks can run. */
@Service()
export class WorkflowStore {
  private readonly ipc = inject(IpcClient);
  private readonly listRequest = new LatestRequest();
  private readonly state = {
    workflows: signal<readonly WorkflowSummary[]>([]),
    loading: signal(false),
  };
  private loaded = false;

  /** Last changed first. */
  readonly workflows = this.state.workflows.asReadonly();
  /** During the first load only, so that later ones do not flicker. */
  readonly loading = this.state.loading.asReadonly();

  async load(): Promise<void> {
    const isLatest = this.listRequest.begin();
    if (!this.loaded) this.state.loading.set(true);
    try {
      const workflows = await this.ipc.invoke(IPC.workflow.list);
      if (!isLatest()) return;
      this.state.workflows.set(workflows);
      this.loaded = true;
    } finally {
      if (isLatest()) this.state.loading.set(false);
    }
  }
}
