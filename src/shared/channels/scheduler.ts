import { answers, carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { approvalModeSchema } from '#shared/commands/inputs/agent-policy';
import { attachmentSchema } from '#shared/commands/inputs/attachment';
import { promptSchema } from '#shared/commands/inputs/prompt';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import type { Schedule } from '#shared/records/schedule';
import { SCHEDULE_TYPES } from '#shared/schedule-types';

export const events = eventGroup({
  /** A schedule started a task, at an instant in ISO 8601. */
  scheduleTriggered: carries<{
    readonly scheduleId: string;
    readonly taskId: string;
    readonly at: string;
  }>(),
});

/** Cron schedules. */
export const commands = commandGroup('scheduler', {
  create: {},
  update: {},
  delete: {},
  list: {},
  enable: {},
  disable: {},
  runNow: {},
});

const scheduleSchema = () =>
  z.object({
    name: z.string().min(1),
    workflowId: z.string().min(1),
    scheduleType: z.enum(SCHEDULE_TYPES),
    cronExpression: z.string().min(1),
    /** An IANA name; the computer's own zone when it is left out. */
    timezone: z.string().optional(),
    enabled: z.boolean().optional(),
    prompt: promptSchema().optional(),
    repositoryUrl: z.url().optional(),
    providerId: z.string().optional(),
    model: z.string().optional(),
    attachments: z.array(attachmentSchema()).optional(),
    workspaceRoot: z.string().optional(),
    approvalMode: approvalModeSchema().nullish(),
  });

/** Null clears a field. */
const patchSchema = () => {
  const { prompt, repositoryUrl, providerId, model, workspaceRoot } = scheduleSchema().shape;
  return scheduleSchema().partial().extend({
    prompt: prompt.nullable(),
    repositoryUrl: repositoryUrl.nullable(),
    providerId: providerId.nullable(),
    model: model.nullable(),
    workspaceRoot: workspaceRoot.nullable(),
  });
};

export const contracts = () => ({
  create: takes(scheduleSchema).answers<Schedule>(),
  /** Null when there is no such schedule. */
  update: takes(() =>
    z.object({ id: z.string(), patch: patchSchema() }),
  ).answers<Schedule | null>(),
  delete: takes(idSchema).answers<{ readonly id: string }>(),
  /** Newest first. */
  list: answers<readonly Schedule[]>(),
  enable: takes(idSchema).answers<Schedule | null>(),
  disable: takes(idSchema).answers<Schedule | null>(),
  /** Starts a run at once. The schedule's own times stay as they are. */
  runNow: takes(idSchema).answers<{ readonly taskId: string }>(),
});
