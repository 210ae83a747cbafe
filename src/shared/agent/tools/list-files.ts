/*
 * Declares the action that lists one folder, or the workspace when no path is given.
 */
import { normalizeActionPath } from '../action-path';
import { agentTool } from '../agent-tool';

export const listFiles = agentTool({
  fields: ['path'],
  effect: 'explores',
  isForFiles: true,
  offered: 'usually',
  label: 'List files',
  icon: 'folder',
  forModel: '{"action":"list_files","path":"src"} lists one folder.',
  title: ({ path }) => (path ? `List ${path}` : 'List the workspace'),
  // The default covers only a missing path; an empty one is shown as it is.
  describe: ({ path = '.' }) => `listing "${path}"`,
  sameAs: ({ path }) => [normalizeActionPath(path)],
});
