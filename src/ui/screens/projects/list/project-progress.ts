import { DestroyRef, Injectable, inject, signal } from '@angular/core';

import { IPC_EVENTS } from '#shared/channels';
import { type ProjectState, isBuildActive } from '#shared/projects/project-state';

import { IpcClient } from '../../../services/ipc-client';
import { type ProjectStates, ProjectStore } from '../../../services/project-store';

/** More changes follow on a change: a build tells of every step. */
const COLLECT_MS = 250;

/** Where each project stands, as long as the page is open. */
@Injectable()
export class ProjectProgress {
  private readonly store = inject(ProjectStore);
  private readonly known = signal<ProjectStates>({});
  private readonly changed = new Set<string>();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private lastRead: Promise<unknown> = Promise.resolve();

  /** The last refresh failed: what is shown may be older than it looks. */
  readonly failed = signal(false);

  constructor() {
    const ipc = inject(IpcClient);
    const stops = [
      ipc.on(IPC_EVENTS.projectUpdated, (project) => this.refreshSoon(project?.id)),
      ipc.on(IPC_EVENTS.projectSpecUpdated, (spec) => this.refreshSoon(spec?.projectId)),
      ipc.on(IPC_EVENTS.agentRequest, () => this.refreshBuilds()),
      ipc.on(IPC_EVENTS.agentRequestResolved, () => this.refreshBuilds()),
    ];
    inject(DestroyRef).onDestroy(() => {
      for (const stop of stops) stop();
      clearTimeout(this.timer);
    });
  }

  /** Nothing until it has arrived. */
  of(projectId: string): ProjectState | undefined {
    return this.known()[projectId];
  }

  /** Of all projects. */
  async load(): Promise<void> {
    await this.read(async () => {
      const states = await this.store.states();
      return () => states;
    });
  }

  /** Changes that come close together are read at once. */
  refreshSoon(projectId: string | undefined): void {
    if (!projectId) return;
    this.changed.add(projectId);
    this.timer ??= setTimeout(() => {
      this.timer = undefined;
      const ids = [...this.changed];
      this.changed.clear();
      const reading = this.read(async () => {
        const states = await this.store.states(ids);
        return (known) => ({ ...known, ...states });
      });
      // What is known stays, and the next change asks again.
      reading.then(
        () => this.failed.set(false),
        () => this.failed.set(true),
      );
    }, COLLECT_MS);
  }

  /** Only agents that build ask about a project. */
  private refreshBuilds(): void {
    for (const [id, state] of Object.entries(this.known())) {
      if (isBuildActive(state ?? null)) this.refreshSoon(id);
    }
  }

  /** One after the other, so that no older answer comes last. */
  private read(ask: () => Promise<(known: ProjectStates) => ProjectStates>): Promise<void> {
    const reading = this.lastRead.then(async () => this.known.update(await ask()));
    this.lastRead = reading.catch(() => undefined);
    return reading;
  }
}
