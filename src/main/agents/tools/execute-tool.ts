import type { AgentActionName } from '#shared/agent/actions';

import { askUser } from '../requests/ask-user';
import type { AgentTool, ToolOutcome, ToolRun } from '../tool';
import { isFileAction } from './action-kinds';
import { runCommandTool } from './commands/command-tool';
import { fetchUrlTool } from './fetch-tool';
import { patchFile } from './files/patch-tool';
import { listFiles, readFile } from './files/read-tools';
import { search } from './files/search-tool';
import { createDirectory, deleteFile, renameFile, writeFile } from './files/write-tools';
import { callMcpTool } from './mcp-tool';
import { observe } from './outcome';
import { applySkill } from './skill-tool';
import { hasLooked, lookAhead } from './workspace-changes';

/** What carries out each action. The session itself sees to the others. */
const TOOLS: Partial<Record<AgentActionName, AgentTool>> = {
  list_files: listFiles,
  read_file: readFile,
  search,
  write_file: writeFile,
  patch_file: patchFile,
  delete_file: deleteFile,
  rename_file: renameFile,
  create_directory: createDirectory,
  run_command: runCommandTool,
  fetch_url: fetchUrlTool,
  call_mcp_tool: callMcpTool,
  use_skill: applySkill,
  ask_user: async ({ context, action }) => observe(await askUser(context, action)),
};

/**
 * Carries out an action that the guard has let through. It throws for paths outside the workspace,
 * for what is protected, and when the disk or the sandbox fails; everything else is an observation.
 */
export async function executeTool(run: ToolRun): Promise<ToolOutcome> {
  const { action } = run.action;
  const outcome = (await TOOLS[action]?.(run)) ?? observe(`Unknown action "${action}".`);
  if (isFileAction(action) && (outcome.edits > 0 || !hasLooked(run))) lookAhead(run);
  return outcome;
}
