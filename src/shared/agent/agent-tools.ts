import { askUser } from './tools/ask-user';
import { callMcpTool } from './tools/call-mcp-tool';
import { createDirectory } from './tools/create-directory';
import { deleteFile } from './tools/delete-file';
import { fetchUrl } from './tools/fetch-url';
import { finish } from './tools/finish';
import { listFiles } from './tools/list-files';
import { patchFile } from './tools/patch-file';
import { readFile } from './tools/read-file';
import { renameFile } from './tools/rename-file';
import { runCommand } from './tools/run-command';
import { search } from './tools/search';
import { useSkill } from './tools/use-skill';
import { writeFile } from './tools/write-file';

/** What the coding agent can do in one turn, in the order in which its model reads it. */
export const AGENT_TOOLS = {
  list_files: listFiles,
  read_file: readFile,
  search,
  write_file: writeFile,
  patch_file: patchFile,
  delete_file: deleteFile,
  rename_file: renameFile,
  create_directory: createDirectory,
  run_command: runCommand,
  fetch_url: fetchUrl,
  call_mcp_tool: callMcpTool,
  use_skill: useSkill,
  ask_user: askUser,
  finish,
} as const;
