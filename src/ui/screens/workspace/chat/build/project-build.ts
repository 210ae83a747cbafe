/*
 * Keeps signals with the state of one project and reads them anew whenever an event tells of a
 * change. follow() sets the project, starts the listeners and does a first read. Most events then
 * only set a shared timer, whose refresh() reads state and project together, claims the agent's
 * requests for the scopes on show and last loads what the user has to decide. Reads can overlap,
 * so each makes sure that it is still the latest before it writes. Timer, claim and listeners end
 * with the injector that holds the service.
 */
import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import {
  type CheckpointDirection,
  isCheckpointDivergence,
} from '#shared/projects/checkpoint-direction';
import type { ProjectOverview } from '#shared/projects/project-state';
import type { TaskRefineState } from '#shared/records/chat-coding';
import type { Project } from '#shared/records/project';

import { AgentRequestService } from '../../../../services/agent-requests';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { LatestRequest } from '../../../../services/latest-request';

export type Runtime = 'node' | 'java';

/** How long to wait after an event, in milliseconds: more of them follow. */
const DELAYS = { project: 100, spec: 150, workspace: 700 };

/** Follows the build of one project. */
@Injectable()
export class ProjectBuild {
  private readonly ipc = inject(IpcClient);
  private readonly requests = inject(AgentRequestService);
  private readonly owner = inject(DestroyRef);
  private readonly latest = new LatestRequest();
  private projectId = '';
  private timer: ReturnType<typeof setTimeout> | undefined;
  private releaseClaim = () => {};
  private claimed = '';
  /**
   * The spec whose direction was asked for last. Clearing it makes the next loadDecision() ask
   * again for the same spec.
   */
  private directionOf: string | undefined;

  readonly state = signal<ProjectOverview | null>(null);
  readonly project = signal<Project | null>(null);
  /** Why there is nothing to show. */
  readonly problem = signal('');
  /** What the agents tell of the specs that they build, by the spec's id. */
  readonly live = signal<ReadonlyMap<string, TaskRefineState>>(new Map());
  readonly direction = signal<CheckpointDirection | null>(null);
  /** Null until somebody has looked. */
  readonly missingRuntimes = signal<readonly Runtime[] | null>(null);

  readonly specs = computed(() => this.state()?.specs ?? []);
  /** The spec that matters now. */
  readonly focusSpec = computed(() => {
    // The status counts before the place in the list: with a failed spec first and a paused one
    // third, the paused one is taken.
    const specs = this.specs();
    const first = (status: string) => specs.find((spec) => spec.status === status);
    return first('running') ?? first('paused') ?? first('failed');
  });
  readonly needsDirection = computed(() => {
    const spec = this.focusSpec();
    return spec?.status === 'paused' && isCheckpointDivergence(spec.errorMessage);
  });
  readonly agentRequests = computed(() =>
    this.requests.forScopes([this.state() ? this.projectId : '', ...this.specIds()]),
  );
  private readonly specIds = computed(() => this.specs().map(({ id }) => id));

  constructor() {
    this.owner.onDestroy(() => {
      clearTimeout(this.timer);
      this.releaseClaim();
    });
  }

  follow(projectId: string, taskId: string): void {
    this.projectId = projectId;
    this.requests.start();
    const stops = [
      this.ipc.on(IPC_EVENTS.projectUpdated, (project) => {
        if (project?.id === projectId) this.refreshIn(DELAYS.project);
      }),
      this.ipc.on(IPC_EVENTS.projectSpecUpdated, (spec) => {
        if (spec?.projectId === projectId) this.refreshIn(DELAYS.spec);
      }),
      this.ipc.on(IPC_EVENTS.agentRequestResolved, () => {
        // The scope of the request is not looked at: while this project waits, any resolved
        // request leads to a new read.
        if (this.state()?.status === 'waiting') this.refreshIn(DELAYS.project);
      }),
      this.ipc.on(IPC_EVENTS.workspaceChanged, (change) => {
        if (!taskId || change?.taskId !== taskId) return;
        // Other files can mean another direction for the same paused spec. The old answer stays on
        // show until the new one is there.
        this.directionOf = undefined;
        this.refreshIn(DELAYS.workspace);
      }),
      this.ipc.on(IPC_EVENTS.taskRefine, (progress) => {
        if (!progress || !this.specIds().includes(progress.taskId)) return;
        // A new map each time, since a signal that is set to the same object does not tell its
        // readers.
        this.live.update((live) => new Map(live).set(progress.taskId, progress));
      }),
    ];
    this.owner.onDestroy(() => {
      for (const stop of stops) stop();
    });
    void this.refresh();
  }

  /** Never fails: what is known stays. */
  async refresh(): Promise<void> {
    const isLatest = this.latest.begin();
    const payload = { id: this.projectId };
    try {
      const [state, project] = await Promise.all([
        this.ipc.invoke(IPC.project.state, payload),
        this.ipc.invoke(IPC.project.get, payload),
      ]);
      // A newer read has begun. Its answer counts, and the claim and the decision are left to it
      // as well.
      if (!isLatest()) return;
      this.state.set(state);
      this.project.set(project);
      this.problem.set(state ? '' : 'This project was deleted.');
    } catch (error) {
      if (isLatest()) this.problem.set(failureText(error, 'The project could not be read.'));
      return;
    }
    this.claimRequests();
    await this.loadDecision();
  }

  /** For when the files have changed. */
  async renewDirection(): Promise<void> {
    this.directionOf = undefined;
    await this.loadDecision();
  }

  /**
   * Each event puts the read off again, so a burst ends in a single one: spec events at 0, 100 and
   * 200 ms lead to one read at 350 ms. The delay of the last event holds.
   */
  private refreshIn(delay: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.refresh(), delay);
  }

  /** What the strip shows, no other place has to. */
  private claimRequests(): void {
    const scopes = [this.projectId, ...this.specIds()];
    if (scopes.join() === this.claimed) return;
    // The new claim is made before the old one is released, so that a scope in both is at no
    // moment without a claim.
    const release = this.requests.claim(scopes);
    this.releaseClaim();
    this.releaseClaim = release;
    this.claimed = scopes.join();
  }

  private async loadDecision(): Promise<void> {
    const specId = this.needsDirection() ? this.focusSpec()?.id : undefined;
    if (specId) {
      if (specId === this.directionOf) return;
      this.directionOf = specId;
      // The answer for another spec must not stay on show while this one is loaded.
      if (this.direction()?.specId !== specId) this.direction.set(null);
      const direction = await this.ipc
        .invoke(IPC.project.specCheckpointDirection, { specId })
        .catch(() => null);
      // If the id was changed or cleared during the wait, this answer belongs to another spec or
      // to older files and is dropped.
      if (specId === this.directionOf) this.direction.set(direction);
      return;
    }
    this.directionOf = undefined;
    this.direction.set(null);
    // An empty array is truthy, so a look that found nothing missing is not repeated with each
    // refresh.
    if (this.state()?.reason === 'environment' && !this.missingRuntimes()) {
      this.missingRuntimes.set(await this.findMissingRuntimes().catch(() => []));
    }
  }

  private async findMissingRuntimes(): Promise<readonly Runtime[]> {
    const { nodeAvailable, javaAvailable } = await this.ipc.invoke(IPC.project.toolchainStatus);
    // Only a plain false counts as missing: nodeAvailable false and javaAvailable undefined give
    // ['node'].
    const isMissing = { node: nodeAvailable === false, java: javaAvailable === false };
    return (['node', 'java'] as const).filter((runtime) => isMissing[runtime]);
  }
}
