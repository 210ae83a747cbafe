/*
 * Declares the action that deletes a file or a whole folder, with an approval that shares its
 * "similar" value with the other file changes.
 */
import { normalizeActionPath } from '../action-path';
import { agentTool, ALL_FILE_CHANGES } from '../agent-tool';

export const deleteFile = agentTool({
  fields: ['path'],
  effect: 'changes',
  needs: ['path'],
  isForFiles: true,
  offered: 'usually',
  label: 'Delete files',
  icon: 'trash',
  forModel: '{"action":"delete_file","path":"old.ts"} deletes a file or folder.',
  title: ({ path = '' }) => `Delete ${path}`,
  describe: ({ path = '' }) => `deleting "${path}"`,
  // Calls are compared by the normalized path, not by the spelling that the model sent.
  sameAs: ({ path }) => [normalizeActionPath(path)],
  approval: { icon: 'trash', title: 'Delete this file?', similar: () => ALL_FILE_CHANGES },
});
