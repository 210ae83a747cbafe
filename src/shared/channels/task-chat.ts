import { MINUTE, carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { approvalModeSchema } from '#shared/commands/inputs/agent-policy';
import { attachmentSchema } from '#shared/commands/inputs/attachment';
import { promptSchema } from '#shared/commands/inputs/prompt';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import {
  MEMORY_KINDS,
  type TaskRefineState,
  type VibeMemory,
  type VibeMessage,
} from '#shared/records/chat-coding';

export const events = eventGroup({
  /** Streamed state of a refine, chat-coding or spec build run. */
  taskRefine: carries<TaskRefineState>(),
  /** A piece of streamed model output during chat coding. */
  vibeStreamChunk: carries<{
    readonly taskId: string;
    /** The model's turn. */
    readonly iteration: number;
    readonly chunk: string;
  }>(),
});

/** Chats with the agent that works on a workspace. */
export const commands = commandGroup('task', {
  refine: { needs: 'model', callsPerMinute: 20 },
  vibeAgentic: { needs: 'agent', timeLimit: 2 * MINUTE },
  vibeCancel: {},
  vibeHistory: { timeLimit: 2 * MINUTE },
  vibeSave: {},
  vibeClear: {},
  vibeMemory: {},
  vibeMemoryUpdate: {},
  vibeMemoryDelete: {},
});

/** A request to the agent that works on a workspace. */
const requestSchema = () =>
  z.object({
    id: z.string(),
    providerId: z.string().nullish(),
    model: z.string().nullish(),
    attachments: z.array(attachmentSchema()).optional(),
    approvalMode: approvalModeSchema().nullish(),
  });

/** The file that the user looks at, with the lines that are selected in it. */
const viewSchema = () =>
  z.object({
    path: z.string(),
    selection: z.object({ from: z.int(), to: z.int(), text: z.string() }).optional(),
  });

export const contracts = () => ({
  /** Answers when the work is done. */
  refine: takes(() =>
    requestSchema().extend({ instruction: promptSchema().min(1) }),
  ).answers<TaskRefineState>(),
  /** Answers at once; the work goes on and is told as events. */
  vibeAgentic: takes(() =>
    requestSchema().extend({
      instruction: promptSchema().default(''),
      view: viewSchema().optional(),
    }),
  ).answers<TaskRefineState>(),
  vibeCancel: takes(idSchema).answers<{ readonly ok: true }>(),
  vibeHistory: takes(idSchema).answers<readonly VibeMessage[]>(),
  vibeSave: takes(() =>
    z.object({ id: z.string(), role: z.enum(['user', 'assistant']), content: z.string() }),
  ).answers<VibeMessage>(),
  vibeClear: takes(idSchema).answers<{ readonly id: string }>(),
  vibeMemory: takes(idSchema).answers<readonly VibeMemory[]>(),
  vibeMemoryUpdate: takes(() =>
    z.object({
      id: z.string(),
      memory: z.object({
        id: z.string().optional(),
        kind: z.enum(MEMORY_KINDS).optional(),
        title: z.string().min(1).max(160),
        content: z.string().min(1).max(6000),
        pinned: z.boolean().optional(),
      }),
    }),
  ).answers<VibeMemory>(),
  /** `id` names the memory. */
  vibeMemoryDelete: takes(() => z.object({ id: z.string(), taskId: z.string() })).answers<{
    readonly id: string;
  }>(),
});
