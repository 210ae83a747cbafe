import {
  MINUTE,
  answers,
  carries,
  commandGroup,
  eventGroup,
  takes,
} from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type {
  McpDurableTask,
  McpElicitation,
  McpServerConfig,
  McpServerStatus,
  McpServerTool,
} from '#shared/records/mcp-server';

export const events = eventGroup({
  /** The status of a long-running task on a remote MCP server changed. */
  mcpDurableTaskUpdated: carries<McpDurableTask>(),
  /** A remote MCP server's request for input from the user appeared or changed. */
  mcpElicitationUpdated: carries<McpElicitation>(),
});

/** MCP servers, with the tasks that run there and the questions that they ask. */
export const commands = commandGroup('mcp', {
  list: {},
  upsert: {},
  remove: {},
  tools: {},
  statuses: {},
  // A local server may first have to be downloaded.
  connect: { timeLimit: 5 * MINUTE },
  disconnect: {},
  revoke: { timeLimit: MINUTE },
  durableTasks: {},
  cancelTask: { timeLimit: 2 * MINUTE },
  elicitations: {},
  resolveElicitation: {},
});

const identitySchema = () => z.object({ id: z.string().min(1) });

const serverSchema = () =>
  z.object({
    id: z.string().optional(),
    name: z.string().min(1),
    transport: z.enum(['stdio', 'streamable-http']).optional(),
    command: z.string().optional(),
    endpointUrl: z.string().nullable().optional(),
    oauthClientId: z.string().nullable().optional(),
    oauthScopes: z.array(z.string()).optional(),
    allowedTools: z.array(z.string()).optional(),
    allowedEnvironments: z.array(z.string()).optional(),
    durableTasksEnabled: z.boolean().optional(),
    enabled: z.boolean().optional(),
    arguments: z.array(z.string()).optional(),
    environmentVariables: z.record(z.string(), z.string()).optional(),
  });

/** Either the server is connected, or the user goes on in the browser and then connects again. */
export type McpConnectAnswer =
  | { readonly connected: true }
  | {
      readonly awaitingAuthorization: true;
      readonly authorizationUrl: string;
      readonly browserOpened: boolean;
      readonly expiresAt: string;
    };

export const contracts = () => ({
  list: answers<readonly McpServerConfig[]>(),
  /** Saves a server. It is connected by `connect`, and at the next start if it is enabled. */
  upsert: takes(serverSchema).answers<McpServerConfig>(),
  remove: takes(identitySchema).answers<{ readonly id: string }>(),
  /** Of all connected servers. */
  tools: answers<readonly McpServerTool[]>(),
  statuses: answers<readonly McpServerStatus[]>(),
  connect: takes(identitySchema).answers<McpConnectAnswer>(),
  /** Also ends an attempt to connect that is under way. */
  disconnect: takes(identitySchema).answers<{ readonly disconnected: true }>(),
  revoke: takes(identitySchema).answers<{ readonly revoked: true }>(),
  durableTasks: answers<readonly McpDurableTask[]>(),
  cancelTask: takes(identitySchema).answers<McpDurableTask>(),
  elicitations: answers<readonly McpElicitation[]>(),
  resolveElicitation: takes(() =>
    z.object({
      id: z.string(),
      action: z.enum(['accept', 'decline', 'cancel']),
      content: z.record(z.string(), z.unknown()).optional(),
    }),
  ).answers<McpElicitation>(),
});
