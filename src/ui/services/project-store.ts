import { Service, computed, inject } from '@angular/core';

import { IPC, IPC_EVENTS, type CommandChannel } from '#shared/channels';
import type { ProjectChange } from '#shared/channels/project';
import type { AnswerOf, InputOf } from '#shared/commands/commands';
import type { ProjectGenerationProgress } from '#shared/projects/plan-generation';
import type { ProjectState } from '#shared/projects/project-state';
import type { Project, ProjectSpec } from '#shared/records/project';

import { IpcClient } from './ipc-client';
import { LoadedValue } from './loaded-value';

/** What each project does right now, by its id. */
export type ProjectStates = Readonly<Record<string, ProjectState | undefined>>;

type Answer<Channel extends CommandChannel> = Promise<AnswerOf<Channel>>;
type Projects = readonly Project[];

/**
 * The user's projects, and every command on them. The list follows what happens to them, in this
 * window and elsewhere. Nothing is loaded until a screen asks.
 */
@Service()
export class ProjectStore {
  private readonly ipc = inject(IpcClient);
  private readonly list = new LoadedValue<Projects>([]);

  readonly projects = this.list.value;
  readonly loading = this.list.loading;
  /** Those that are no part of another one. */
  readonly masterProjects = computed(() =>
    this.projects().filter(({ parentProjectId }) => !parentProjectId),
  );
  readonly runningCount = computed(() => this.projects().filter(isBeingBuilt).length);

  constructor() {
    this.ipc.on(IPC_EVENTS.projectUpdated, (change) => {
      if (change) this.list.change((projects) => applyChange(projects, change));
    });
  }

  async loadAll(): Promise<void> {
    await this.list.load(() => this.ipc.invoke(IPC.project.list));
  }

  get(id: string): Promise<Project | null> {
    return this.shown(this.ipc.invoke(IPC.project.get, { id }));
  }

  create(input: InputOf<'project:create'>): Promise<Project> {
    return this.shown(this.ipc.invoke(IPC.project.create, input));
  }

  update(id: string, patch: InputOf<'project:update'>['patch']): Promise<Project | null> {
    return this.shown(this.ipc.invoke(IPC.project.update, { id, patch }));
  }

  /** Answers whether the folder went to the trash. */
  async remove(id: string, options: { readonly trashFolder?: boolean } = {}): Promise<boolean> {
    const { trashed } = await this.ipc.invoke(IPC.project.remove, { id, ...options });
    this.list.change((projects) => without(projects, id));
    return trashed;
  }

  /** Deletes what can be deleted, and then tells how many could not. */
  async removeMany(
    ids: readonly string[],
    options: { readonly trashFolder?: boolean } = {},
  ): Promise<void> {
    const removals = await Promise.allSettled(ids.map((id) => this.remove(id, options)));
    const failure = removals.find((removal) => removal.status === 'rejected');
    const left = this.projects().filter(({ id }) => ids.includes(id)).length;
    if (left > 0) throw new Error(`${left} of ${ids.length} projects could not be deleted.`);
    // The projects are gone, and only a folder is still where it was.
    if (failure) throw failure.reason;
  }

  build(id: string, options: Omit<InputOf<'project:build'>, 'id'> = {}): Answer<'project:build'> {
    return this.ipc.invoke(IPC.project.build, { id, ...options });
  }

  async pause(id: string): Promise<void> {
    await this.ipc.invoke(IPC.project.pause, { id });
  }

  state(id: string): Answer<'project:state'> {
    return this.ipc.invoke(IPC.project.state, { id });
  }

  /** Of all projects, unless some are named. */
  states(ids?: Iterable<string>): Promise<ProjectStates> {
    return this.ipc.invoke(IPC.project.states, ids ? { ids: [...ids] } : {});
  }

  /** The task that the workspace of the project opens. */
  openIde(id: string): Answer<'project:openIde'> {
    return this.ipc.invoke(IPC.project.openIde, { id });
  }

  revealFolder(id: string): Answer<'project:revealFolder'> {
    return this.ipc.invoke(IPC.project.revealFolder, { id });
  }

  inspectFolder(path: string): Answer<'project:inspectFolder'> {
    return this.ipc.invoke(IPC.project.inspectFolder, { path });
  }

  /** Null when the user cancelled. */
  async selectFolder(defaultPath?: string): Promise<string | null> {
    const input = defaultPath ? { defaultPath } : {};
    return (await this.ipc.invoke(IPC.project.selectFolder, input)).filePaths[0] ?? null;
  }

  /** Where new projects go. */
  async defaultRoot(): Promise<string> {
    return (await this.ipc.invoke(IPC.project.defaultRoot)).path;
  }

  /** What the AI wants to know before it plans a project. */
  generateClarify(
    input: InputOf<'project:generateClarify'>,
    signal?: AbortSignal,
  ): Answer<'project:generateClarify'> {
    return this.ipc.invoke(IPC.project.generateClarify, input, signal);
  }

  generate(input: InputOf<'project:generate'>, signal?: AbortSignal): Promise<Project> {
    return this.shown(this.ipc.invoke(IPC.project.generate, input, signal));
  }

  cancelGenerate(operationId: string): Answer<'project:generateCancel'> {
    return this.ipc.invoke(IPC.project.generateCancel, { operationId });
  }

  /** Tells of every plan that is being written. Answers the function that ends it. */
  onGenerationProgress(listener: (progress: ProjectGenerationProgress) => void): () => void {
    return this.ipc.on(IPC_EVENTS.projectGenerationProgress, listener);
  }

  refineSpecs(input: InputOf<'project:refineSpecs'>, signal?: AbortSignal): Promise<Project> {
    return this.shown(this.ipc.invoke(IPC.project.refineSpecs, input, signal));
  }

  specs(projectId: string, kind: ProjectSpec['kind'] = 'spec'): Answer<'project:specs'> {
    return this.ipc.invoke(IPC.project.specs, { projectId, kind });
  }

  specCreate(
    projectId: string,
    name: string,
    kind: ProjectSpec['kind'] = 'spec',
  ): Answer<'project:specCreate'> {
    return this.ipc.invoke(IPC.project.specCreate, { projectId, name, kind });
  }

  intakeCompile(projectId: string): Answer<'project:intakeCompile'> {
    return this.ipc.invoke(IPC.project.intakeCompile, { projectId });
  }

  intakePrepare(projectId: string): Answer<'project:intakePrepare'> {
    return this.ipc.invoke(IPC.project.intakePrepare, { projectId });
  }

  intakeAutoFix(
    projectId: string,
    findingId: string,
    findingFingerprint: string,
  ): Answer<'project:intakeAutoFix'> {
    const input = { projectId, findingId, findingFingerprint };
    return this.ipc.invoke(IPC.project.intakeAutoFix, input);
  }

  intakeWaive(
    projectId: string,
    findingId: string,
    findingFingerprint: string,
    reason: string,
  ): Answer<'project:intakeWaive'> {
    const input = { projectId, findingId, findingFingerprint, reason };
    return this.ipc.invoke(IPC.project.intakeWaive, input);
  }

  intakeRevokeWaiver(projectId: string, findingId: string): Answer<'project:intakeRevokeWaiver'> {
    return this.ipc.invoke(IPC.project.intakeRevokeWaiver, { projectId, findingId });
  }

  /** The list has the project before anybody goes on with it. */
  private async shown<Result extends Project | null>(change: Promise<Result>): Promise<Result> {
    const project = await change;
    if (project) this.list.change((projects) => withProject(projects, project));
    return project;
  }
}

/** A build has the project for itself. */
export const isBeingBuilt = ({ status }: Pick<Project, 'status'>): boolean =>
  status === 'running' || status === 'queued';

const without = (projects: Projects, id: string): Projects =>
  projects.filter((project) => project.id !== id);

/** In its place, or at the end. */
const withProject = (projects: Projects, project: Project): Projects =>
  projects.some(({ id }) => id === project.id)
    ? projects.map((each) => (each.id === project.id ? project : each))
    : [...projects, project];

function applyChange(projects: Projects, { status, ...project }: ProjectChange): Projects {
  return status === 'removed'
    ? without(projects, project.id)
    : withProject(projects, { ...project, status });
}
