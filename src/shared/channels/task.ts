import { carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { attachmentSchema } from '#shared/commands/inputs/attachment';
import { promptSchema } from '#shared/commands/inputs/prompt';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import {
  MAX_TASK_NAME_CHARS,
  TASK_OUTPUT_FORMATS,
  TASK_RETRY_MODES,
  type FileChangeRecord,
  type RecoveryPlan,
  type Task,
  type TaskOutcomes,
  type TaskOutputDocument,
  type TaskStepRecord,
  type WorkAtRisk,
} from '#shared/records/task';
import { TASK_STATUSES } from '#shared/task-status';

export const events = eventGroup({
  /** A task changed (status, progress, result). */
  taskUpdated: carries<Task>(),
  /** A task was deleted, with all that was recorded of it. */
  taskDeleted: carries<{ readonly id: string }>(),
  /** A step record of a running task changed. */
  stepUpdated: carries<TaskStepRecord>(),
});

/** Tasks and what came of them. */
export const commands = commandGroup('task', {
  create: { callsPerMinute: 30 },
  update: {},
  continue: {},
  cancel: {},
  forceStop: {},
  delete: {},
  retry: {},
  recoveryPlan: {},
  workAtRisk: {},
  get: {},
  list: {},
  outcomes: {},
  steps: {},
  files: {},
  output: {},
  outputs: {},
  pause: {},
  resume: {},
});

const nameSchema = () =>
  z
    .string()
    .max(MAX_TASK_NAME_CHARS, `A task's name has at most ${MAX_TASK_NAME_CHARS} characters.`);

const parametersSchema = () => z.record(z.string(), z.unknown());

const sourceSchema = () => z.enum(['user', 'assistant']);

const outputSchema = () =>
  z.object({ id: z.string(), format: z.enum(TASK_OUTPUT_FORMATS).optional() });

const retrySchema = () => z.object({ id: z.string(), mode: z.enum(TASK_RETRY_MODES).optional() });

export const contracts = () => ({
  create: takes(() =>
    z.object({
      name: nameSchema().min(1),
      description: z.string().optional(),
      workflowId: z.string().optional(),
      repositoryUrl: z.url().optional(),
      prompt: promptSchema().optional(),
      providerId: z.string().optional(),
      model: z.string().optional(),
      attachments: z.array(attachmentSchema()).optional(),
      input: parametersSchema().optional(),
      workspaceRoot: z.string().optional(),
      source: sourceSchema().optional(),
    }),
  ).answers<Task>(),
  update: takes(() =>
    z.object({
      id: z.string(),
      patch: z
        .strictObject({
          name: nameSchema(),
          description: z.string().nullable(),
          workflowId: z.string(),
          repositoryUrl: z.url().nullable(),
          prompt: promptSchema().nullable(),
          input: parametersSchema().nullable(),
          providerId: z.string().nullable(),
          model: z.string().nullable(),
        })
        .partial(),
    }),
  ).answers<Task | null>(),
  /** Runs the task again in the same workspace, with the next instruction. */
  continue: takes(() =>
    z.object({
      id: z.string().min(1),
      prompt: promptSchema().min(1),
      name: nameSchema().optional(),
      workflowId: z.string().optional(),
      repositoryUrl: z.url().nullish(),
      providerId: z.string().nullish(),
      model: z.string().nullish(),
      attachments: z.array(attachmentSchema()).optional(),
      input: parametersSchema().optional(),
      source: sourceSchema().optional(),
    }),
  ).answers<Task | null>(),
  cancel: takes(idSchema).answers<{ readonly id: string }>(),
  forceStop: takes(idSchema).answers<{ readonly id: string }>(),
  delete: takes(idSchema).answers<{ readonly id: string }>(),
  /** Without a mode, the one that the recovery plan recommends. */
  retry: takes(retrySchema).answers<Task | null>(),
  recoveryPlan: takes(idSchema).answers<RecoveryPlan | null>(),
  /** What "retry" would delete. */
  workAtRisk: takes(retrySchema).answers<WorkAtRisk>(),
  get: takes(idSchema).answers<Task | null>(),
  /** Newest first; `NEWEST_TASKS` of them unless `limit` says otherwise. */
  list: takes(() =>
    z.object({
      status: z.enum(TASK_STATUSES).optional(),
      limit: z.int().min(1).max(2000).optional(),
      offset: z.int().min(0).optional(),
    }),
  ).answers<readonly Task[]>(),
  /** What was created from one moment to the other, for figures. Both belong to the period. */
  outcomes: takes(() =>
    z.object({ from: z.iso.datetime(), to: z.iso.datetime() }),
  ).answers<TaskOutcomes>(),
  steps: takes(idSchema).answers<readonly TaskStepRecord[]>(),
  files: takes(idSchema).answers<{
    readonly workspaceDir: string;
    /** The latest change of each file, the latest of all first. */
    readonly files: readonly FileChangeRecord[];
  }>(),
  output: takes(outputSchema).answers<TaskOutputDocument | null>(),
  outputs: takes(outputSchema).answers<readonly TaskOutputDocument[]>(),
  pause: takes(idSchema).answers<{ readonly id: string }>(),
  resume: takes(idSchema).answers<{ readonly id: string }>(),
});
