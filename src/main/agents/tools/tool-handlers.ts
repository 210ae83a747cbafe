import type { AgentActionName } from '#shared/agent/actions';

import type { AgentTool } from '../tool';
import { askUserTool } from './ask-user-tool';
import { runCommandTool } from './commands/command-tool';
import { fetchUrlTool } from './fetch-tool';
import { patchFile } from './files/patch-tool';
import { listFiles, readFile } from './files/read-tools';
import { search } from './files/search-tool';
import { createDirectory, deleteFile, renameFile, writeFile } from './files/write-tools';
import { callMcpTool } from './mcp-tool';
import { applySkill } from './skill-tool';

/** What carries out each action. The session itself sees to its end. */
export const TOOL_HANDLERS: Readonly<Record<Exclude<AgentActionName, 'finish'>, AgentTool>> = {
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
  ask_user: askUserTool,
};
