/*
 * Declares the action that writes a whole file; its texts and comparison use the size of the
 * contents and never the contents themselves.
 */
import { agentTool, ALL_FILE_CHANGES } from '../agent-tool';

export const writeFile = agentTool({
  fields: ['path', 'contents'],
  effect: 'changes',
  needs: ['path', 'contents'],
  isForFiles: true,
  offered: 'always',
  label: 'Write files',
  icon: 'file',
  forModel:
    '{"action":"write_file","path":"src/a.ts","contents":"…"} writes a whole file. Send all of its contents, never a placeholder for the rest.',
  title: ({ path = '' }) => `Write ${path}`,
  describe: ({ path = '', contents = '' }) => `writing "${path}" (${contents.length} chars)`,
  // Writing "abc" gives the path and 3; missing contents count as 0.
  sameAs: ({ path, contents = '' }) => [path, contents.length],
  approval: { icon: 'file-text', title: 'Write this file?', similar: () => ALL_FILE_CHANGES },
});
