/*
 * Declares the action that reads a file, whole or in part.
 */
import { normalizeActionPath } from '../action-path';
import { agentTool } from '../agent-tool';

export const readFile = agentTool({
  fields: ['path', 'line_start', 'line_end'],
  effect: 'reads',
  isForFiles: true,
  offered: 'usually',
  label: 'Read files',
  icon: 'file-text',
  forModel:
    '{"action":"read_file","path":"src/a.ts"} reads a file. Add "line_start" and "line_end" for a part of a large one.',
  title: ({ path = '' }) => `Read ${path}`,
  describe: ({ path = '' }) => `reading "${path}"`,
  sameAs: ({ path, line_start, line_end }) => [normalizeActionPath(path), line_start, line_end],
});
