import type { z } from 'zod';

import type { CommandChannel } from '#shared/channels';
import { agentCommands } from '#shared/commands/agent';
import { agentRunCommands } from '#shared/commands/agent-run';
import { appCommands } from '#shared/commands/app';
import { auditCommands } from '#shared/commands/audit';
import { canvasCommands } from '#shared/commands/canvas';
import { clipboardCommands } from '#shared/commands/clipboard';
import type { CommandContract } from '#shared/commands/declare';
import { gitCommands } from '#shared/commands/git';
import { governanceCommands } from '#shared/commands/governance';
import { integrationCommands } from '#shared/commands/integration';
import { providerCommands } from '#shared/commands/provider';
import { settingsCommands } from '#shared/commands/settings';
import { syncCommands } from '#shared/commands/sync';
import { taskCommands } from '#shared/commands/task';
import { taskWorkspaceCommands } from '#shared/commands/task-workspace';
import { terminalCommands } from '#shared/commands/terminal';
import { updateCommands } from '#shared/commands/update';
import { userDataCommands } from '#shared/commands/user-data';
import { workerFleetCommands } from '#shared/commands/worker-fleet';
import { workflowApprovalCommands } from '#shared/commands/workflow-approval';

/** Every declared command by its channel. A domain adds its group here when it answers it. */
export const commands = {
  ...agentCommands,
  ...agentRunCommands,
  ...appCommands,
  ...auditCommands,
  ...canvasCommands,
  ...clipboardCommands,
  ...gitCommands,
  ...governanceCommands,
  ...integrationCommands,
  ...providerCommands,
  ...settingsCommands,
  ...syncCommands,
  ...taskCommands,
  ...taskWorkspaceCommands,
  ...terminalCommands,
  ...updateCommands,
  ...userDataCommands,
  ...workerFleetCommands,
  ...workflowApprovalCommands,
} satisfies Partial<Record<CommandChannel, CommandContract<z.ZodType | undefined, unknown>>>;

type Commands = typeof commands;

export type DeclaredCommand = keyof Commands;

/** What a window sends with a command. */
export type InputOf<Channel extends CommandChannel> = Channel extends keyof Commands
  ? Commands[Channel] extends CommandContract<infer Schema extends z.ZodType, unknown>
    ? z.input<Schema>
    : void
  : unknown;

/** What the handler of a command receives: the checked input, with defaults filled in. */
export type CheckedInputOf<Channel extends CommandChannel> = Channel extends keyof Commands
  ? Commands[Channel] extends CommandContract<infer Schema extends z.ZodType, unknown>
    ? z.output<Schema>
    : undefined
  : unknown;

/** What a command answers. */
export type AnswerOf<Channel extends CommandChannel> = Channel extends keyof Commands
  ? Commands[Channel] extends CommandContract<z.ZodType | undefined, infer Answer>
    ? Answer
    : never
  : unknown;
