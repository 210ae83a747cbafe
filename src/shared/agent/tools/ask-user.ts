/*
 * Declares the action with which the model puts a question to the person, cutting the question to
 * a bounded length wherever it is shown.
 */
import { agentTool } from '../agent-tool';
import { shorten, truncate } from '../texts';

export const askUser = agentTool({
  fields: ['question', 'options', 'multi_select'],
  effect: 'reads',
  isForFiles: false,
  offered: 'in coding sessions',
  label: null,
  icon: 'help-circle',
  forModel:
    '{"action":"ask_user","question":"…","options":["…","…"],"multi_select":false} asks the person you work for. Ask only what you cannot find out and what changes the result; "options" are the likely answers.',
  title: ({ question = '' }) => `Ask you: ${truncate(question, 100)}`,
  describe: ({ question }) => `asking "${shorten(question)}"`,
  // Only the question counts: the same one with other options gives equal values.
  sameAs: ({ question }) => [question],
});
