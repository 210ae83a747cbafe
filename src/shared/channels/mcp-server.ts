import { MINUTE, answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import { EXPOSED_KINDS, type OwnMcpServerStatus } from '#shared/records/own-mcp-server';

export const events = eventGroup({});

/** The application's own MCP server. */
export const commands = commandGroup('mcp', {
  serverStatus: {},
  serverConfigure: {},
  serverRegenerateToken: { timeLimit: 3 * MINUTE },
});

/** What is left out stays as it is. */
const configurationSchema = () =>
  z.object({
    enabled: z.boolean().optional(),
    port: z.int().min(1024).max(65_535).optional(),
    exposed: z
      .array(z.object({ kind: z.enum(EXPOSED_KINDS), id: z.string().min(1).max(200) }))
      .max(200)
      .optional(),
    exposeKnowledge: z.boolean().optional(),
  });

export const contracts = () => ({
  serverStatus: answers<OwnMcpServerStatus>(),
  /** A server that could not start is no failure: the status says why. */
  serverConfigure: takes(configurationSchema).answers<OwnMcpServerStatus>(),
  /** Clients with the old token are refused from now on. */
  serverRegenerateToken: answers<OwnMcpServerStatus>(),
});
