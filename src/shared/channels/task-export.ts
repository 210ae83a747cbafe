import { MINUTE, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import { TASK_OUTPUT_FORMATS } from '#shared/records/task';

export const events = eventGroup({});

/** Exports of a task. They answer null when the user cancelled. */
export const commands = commandGroup('task', {
  exportOutput: { timeLimit: 30 * MINUTE },
  exportSnapshot: { timeLimit: 30 * MINUTE },
});

export const contracts = () => ({
  /** Both exports answer null when the user cancelled. */
  exportOutput: takes(() =>
    z.object({
      id: z.string(),
      target: z.enum(['pdf', 'docx', 'xlsx', 'pptx']),
      previewFormat: z.enum(TASK_OUTPUT_FORMATS).optional(),
      outputPath: z.string().optional(),
    }),
  ).answers<{ readonly path: string } | null>(),
  exportSnapshot: takes(() =>
    z.object({ id: z.string(), format: z.enum(['json', 'markdown']).optional() }),
  ).answers<{ readonly path: string } | null>(),
});
