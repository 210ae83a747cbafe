/*
 * Declares the action with which the model ends its work; its texts are fixed, so the summary
 * appears in none of them.
 */
import { agentTool } from '../agent-tool';

export const finish = agentTool({
  fields: ['summary'],
  effect: 'ends the work',
  isForFiles: false,
  offered: 'always',
  label: null,
  icon: 'check-circle',
  forModel:
    '{"action":"finish","summary":"…"} ends the work. Say in "summary" what you changed, how you checked it, and what you assumed.',
  title: () => 'Finish',
  describe: () => 'finish',
  sameAs: () => [],
});
