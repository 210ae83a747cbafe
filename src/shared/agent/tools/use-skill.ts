/*
 * Declares the action that loads a skill by name.
 */
import { agentTool } from '../agent-tool';

export const useSkill = agentTool({
  fields: ['name', 'arguments'],
  effect: 'reads',
  isForFiles: false,
  offered: 'in sessions with skills',
  label: null,
  icon: 'sparkles',
  forModel:
    '{"action":"use_skill","name":"…","arguments":"…"} loads a skill listed below. Its files are read with read_file at skill://<skill name>/<file>.',
  title: ({ name = '' }) => `Load skill ${name}`,
  describe: ({ name = '' }) => `loading skill "${name}"`,
  // Renamed because strict code, which modules are, cannot bind a variable called "arguments".
  // Other arguments make it another call.
  sameAs: ({ name, arguments: given }) => [name, given],
});
