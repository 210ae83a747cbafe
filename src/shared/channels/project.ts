import {
  MINUTE,
  answers,
  carries,
  commandGroup,
  eventGroup,
  takes,
} from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import { APPROVAL_ORDER } from '#shared/agent/policy';
import type { BuildCapsule } from '#shared/projects/build-capsule';
import { CHECKPOINT_RESOLUTIONS } from '#shared/projects/checkpoint-direction';
import type { ProjectFolderInspection } from '#shared/projects/project-folder';
import type { ProjectOverview, ProjectState } from '#shared/projects/project-state';
import type { Project } from '#shared/records/project';
import type { Task } from '#shared/records/task';

/** A project as it is now, or as it was when somebody removed it. */
export type ProjectChange = Omit<Project, 'status'> & {
  readonly status: Project['status'] | 'removed';
};

export const events = eventGroup({
  /** A project or one of its specs, runs or items changed. */
  projectUpdated: carries<ProjectChange>(),
});

/** Projects, their folders and their builds. */
export const commands = commandGroup('project', {
  list: {},
  get: {},
  create: {},
  update: {},
  remove: {},
  build: { needs: 'agent', timeLimit: 30 * MINUTE, callsPerMinute: 30 },
  pause: {},
  state: {},
  states: {},
  buildCapsule: {},
  openIde: {},
  revealFolder: {},
  inspectFolder: {},
  selectFolder: { timeLimit: 30 * MINUTE },
  defaultRoot: {},
});

const byId = () => z.object({ id: z.string() });
const configuration = () => ({
  aiRules: z.array(z.string().max(500)).max(50).optional(),
  agentProviderId: z.string().max(200).nullable().optional(),
  agentModel: z.string().max(300).nullable().optional(),
});

export const contracts = () => ({
  /** Those that are no part of another one. */
  list: answers<readonly Project[]>(),
  get: takes(byId).answers<Project | null>(),
  create: takes(() =>
    z.object({
      name: z.string().min(1).max(300),
      description: z.string().optional(),
      workspaceRoot: z.string().min(1),
      ...configuration(),
      /** The folder has files already, and they become part of the project. */
      adoptExisting: z.boolean().optional(),
    }),
  ).answers<Project>(),
  /** Answers null when there is no such project. */
  update: takes(() =>
    z.object({
      id: z.string(),
      patch: z.object({
        name: z.string().min(1).max(300).optional(),
        description: z.string().max(50_000).nullable().optional(),
        workspaceRoot: z.string().min(1).optional(),
        ...configuration(),
        memory: z.string().max(200_000).nullable().optional(),
      }),
    }),
  ).answers<Project | null>(),
  /** The folder stays, unless it is to go to the trash. */
  remove: takes(() => z.object({ id: z.string(), trashFolder: z.boolean().optional() })).answers<{
    readonly id: string;
    readonly trashed: boolean;
  }>(),
  build: takes(() =>
    z.object({
      id: z.string(),
      providerId: z.string().min(1).max(200).optional(),
      model: z.string().min(1).max(160).optional(),
      checkpointResolution: z.enum(CHECKPOINT_RESOLUTIONS).optional(),
      /** For this build only: the agent's coding was never measured, or did not pass. */
      allowUnverifiedAgent: z.boolean().optional(),
      mode: z.enum(['continue', 'rebuild']).optional(),
      approvalMode: z.enum(APPROVAL_ORDER).optional(),
    }),
  ).answers<{ readonly action: 'retry' | 'run' }>(),
  pause: takes(byId).answers<{ readonly ok: true }>(),
  state: takes(byId).answers<ProjectOverview | null>(),
  /** By the id of the project, without their specs. Without `ids`, those of the list. */
  states: takes(() => z.object({ ids: z.array(z.string()).max(500).optional() })).answers<
    Readonly<Record<string, ProjectState>>
  >(),
  buildCapsule: takes(() =>
    z.object({ projectId: z.string().min(1).max(200) }),
  ).answers<BuildCapsule>(),
  /** The task that the workspace window opens. */
  openIde: takes(byId).answers<Task>(),
  revealFolder: takes(byId).answers<{ readonly path: string }>(),
  inspectFolder: takes(() =>
    z.object({ path: z.string().min(1).max(4096) }),
  ).answers<ProjectFolderInspection>(),
  /** No paths when the user cancelled. */
  selectFolder: takes(() => z.object({ defaultPath: z.string().optional() })).answers<{
    readonly filePaths: readonly string[];
  }>(),
  /** Where new projects go, whether it is there yet or not. */
  defaultRoot: answers<{ readonly path: string }>(),
});
