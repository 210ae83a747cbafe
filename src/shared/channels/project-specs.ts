import { carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type {
  CheckpointDirection,
  CheckpointRestoreResult,
} from '#shared/projects/checkpoint-direction';
import type { ProjectSpec } from '#shared/records/project';

/** A spec as it is now, or as it was when it was removed. */
export type ProjectSpecChange = Omit<ProjectSpec, 'status'> & {
  readonly status: ProjectSpec['status'] | 'removed';
};

export const events = eventGroup({
  /** A spec of a project changed its status or its place in the project. */
  projectSpecUpdated: carries<ProjectSpecChange>(),
});

/** The specs of a project, and the checkpoints of their builds. */
export const commands = commandGroup('project', {
  specs: {},
  specCreate: {},
  specCheckpointDirection: {},
  specCheckpointRestore: {},
});

const kind = () => z.enum(['spec', 'skill']).default('spec');
const ofSpec = () => z.object({ specId: z.string() });

export const contracts = () => ({
  specs: takes(() => z.object({ projectId: z.string(), kind: kind() })).answers<
    readonly ProjectSpec[]
  >(),
  specCreate: takes(() =>
    z.object({ projectId: z.string(), name: z.string().min(1).max(200), kind: kind() }),
  ).answers<ProjectSpec>(),
  /** Null when the spec waits for no decision. */
  specCheckpointDirection: takes(ofSpec).answers<CheckpointDirection | null>(),
  /** The spec stays paused. */
  specCheckpointRestore: takes(ofSpec).answers<CheckpointRestoreResult>(),
});
