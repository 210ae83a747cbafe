import { carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import type { TaskRunState } from '#shared/records/task';

export const events = eventGroup({
  /** The state of a task workspace's run, with its latest output lines. */
  taskRun: carries<TaskRunState>(),
});

/** Runs of what a task built. */
export const commands = commandGroup('task', {
  run: {},
  stopRun: {},
  runStatus: {},
});

export const contracts = () => ({
  run: takes(idSchema).answers<TaskRunState>(),
  stopRun: takes(idSchema).answers<void>(),
  /** Of one task, or of all that run. */
  runStatus: takes(() => z.object({ id: z.string().optional() })).answers<
    TaskRunState | null | readonly TaskRunState[]
  >(),
});
