import { Service, computed, inject } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ProjectOverview } from '#shared/projects/project-state';
import type { Project } from '#shared/records/project';

import { IpcClient } from './ipc-client';
import { LoadedValue } from './loaded-value';

/** What each project does right now, by its id. */
export type ProjectStates = Readonly<Record<string, ProjectOverview | undefined>>;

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
    await this.list.load(() => this.ipc.invoke(IPC.project.list));
  }

  states(): Promise<ProjectStates> {
    return this.ipc.invoke(IPC.project.states, {});
  }
}
