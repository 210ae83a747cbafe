import type { AgentActionName } from '#shared/agent/actions';

const FILE_ACTIONS: readonly AgentActionName[] = [
  'read_file',
  'list_files',
  'search',
  'write_file',
  'patch_file',
  'delete_file',
  'rename_file',
  'create_directory',
];
const FILE_WRITES = FILE_ACTIONS.slice(3);

export const isFileAction = (name: AgentActionName): boolean => FILE_ACTIONS.includes(name);
/** With the files as they are, these end each time in the same way. */
export const isDeterministicFileWrite = (name: AgentActionName): boolean =>
  FILE_WRITES.includes(name);
