import { Service, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { Project } from '#shared/records/project';

import { IpcClient } from './ipc-client';
import { LatestRequest } from './latest-request';

/** In short words, what each project does right now; by its id. */
export type ProjectStates = Readonly<Record<string, { readonly label?: string } | undefined>>;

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
  /** Those that are no part of another one. */
  readonly masterProjects = computed(() =>
    this.projects().filter(({ parentProjectId }) => !parentProjectId),
  );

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

  async states(): Promise<ProjectStates> {
    return Object(await this.ipc.invoke(IPC.project.states, {}));
  }
}
