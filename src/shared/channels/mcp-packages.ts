import { MINUTE, answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type {
  McpPackageRunResult,
  McpPackageStatus,
  McpPrompt,
  McpResource,
} from '#shared/records/mcp-server';

export const events = eventGroup({});

/** What MCP servers offer beside tools, and the npm packages that local ones run. */
export const commands = commandGroup('mcp', {
  catalogues: {},
  packageStatus: {},
  packageInstall: { timeLimit: 10 * MINUTE },
  packageUninstall: { timeLimit: 10 * MINUTE },
});

/** The command of a local server. */
const commandSchema = () => z.object({ command: z.string().min(1) });

export const contracts = () => ({
  catalogues: answers<{
    readonly resources: readonly McpResource[];
    readonly prompts: readonly McpPrompt[];
  }>(),
  packageStatus: takes(commandSchema).answers<McpPackageStatus>(),
  packageInstall: takes(commandSchema).answers<McpPackageRunResult>(),
  packageUninstall: takes(commandSchema).answers<McpPackageRunResult>(),
});
