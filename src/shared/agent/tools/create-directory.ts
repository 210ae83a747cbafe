/*
 * Declares the action that creates a folder, and gives its approval the same "similar" value as
 * deleting, patching, renaming and writing, whatever the path.
 */
import { normalizeActionPath } from '../action-path';
import { agentTool, ALL_FILE_CHANGES } from '../agent-tool';

export const createDirectory = agentTool({
  fields: ['path'],
  effect: 'changes',
  needs: ['path'],
  isForFiles: true,
  offered: 'always',
  label: 'Create folders',
  icon: 'folder-open',
  forModel: '{"action":"create_directory","path":"src/new"} creates a folder.',
  // The default keeps the word "undefined" out of the text when no path came.
  title: ({ path = '' }) => `Create folder ${path}`,
  describe: ({ path = '' }) => `creating directory "${path}"`,
  sameAs: ({ path }) => [normalizeActionPath(path)],
  approval: { icon: 'folder', title: 'Create this folder?', similar: () => ALL_FILE_CHANGES },
});
