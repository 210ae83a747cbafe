import { Service, computed, inject } from '@angular/core';

import { IPC } from '#shared/channels';
import type { Project } from '#shared/records/project';

import { IpcClient } from './ipc-client';
import { LoadedValue } from './loaded-value';

/** In short words, what each project does right now; by its id. */
export type ProjectStates = Readonly<Record<string, { readonly label?: string } | undefined>>;

/** The user's projects. */
@Service()
export class ProjectStore {
  private readonly ipc = inject(IpcClient);
  private readonly list = new LoadedValue<readonly Project[]>([]);

  readonly projects = this.list.value;
  readonly loading = this.list.loading;
  /** Those that are no part of another one. */
  readonly masterProjects = computed(() =>
    this.projects().filter(({ parentProjectId }) => !parentProjectId),
  );

  async loadAll(): Promise<void> {
    await this.list.load(async () => {
      const projects = await this.ipc.invoke(IPC.project.list);
      return Array.isArray(projects) ? projects : [];
    });
  }

  async states(): Promise<ProjectStates> {
    return Object(await this.ipc.invoke(IPC.project.states, {}));
  }
}
