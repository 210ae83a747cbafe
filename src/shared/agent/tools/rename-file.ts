/*
 * Declares the action that moves a file or folder, for which both the old and the new path are
 * required.
 */
import { agentTool, ALL_FILE_CHANGES } from '../agent-tool';

export const renameFile = agentTool({
  fields: ['path', 'new_path'],
  effect: 'changes',
  needs: ['path', 'new_path'],
  isForFiles: true,
  offered: 'usually',
  label: 'Rename / move',
  icon: 'file',
  forModel: '{"action":"rename_file","path":"a.ts","new_path":"b.ts"} moves a file or folder.',
  title: ({ path = '', new_path: newPath = '' }) => `Rename ${path} → ${newPath}`,
  describe: ({ path = '', new_path: newPath = '' }) => `renaming "${path}" to "${newPath}"`,
  // The order of the two paths matters: moving "a.ts" to "b.ts" differs from moving it back.
  sameAs: ({ path, new_path: newPath }) => [path, newPath],
  approval: { icon: 'file', title: 'Rename this file?', similar: () => ALL_FILE_CHANGES },
});
