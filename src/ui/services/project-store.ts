import { Service, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { Project } from '#shared/records/project';

import { IpcClient } from './ipc-client';
import { LatestRequest } from './latest-request';

/** The user's projects. */
@Service()
export class ProjectStore {
  private readonly ipc = inject(IpcClient);
  private readonly listRequest = new LatestRequest();
  private readonly state = {
    projects: signal<readonly Project[]>([]),
    loading: signal(false),
  };

  readonly projects = this.state.projects.asReadonly();
  readonly loading = this.state.loading.asReadonly();

  async loadAll(): Promise<void> {
    const isLatest = this.listRequest.begin();
    this.state.loading.set(true);
    try {
      const projects = await this.ipc.invoke(IPC.project.list);
      if (isLatest()) this.state.projects.set(Array.isArray(projects) ? projects : []);
    } finally {
      if (isLatest()) this.state.loading.set(false);
    }
  }
}
