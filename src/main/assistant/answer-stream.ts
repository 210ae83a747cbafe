import { readChunkProgress } from '#shared/ai/chat';

import { agentActivity } from '../agents/activity/agent-activity';
import { mayBecomeToolCall } from './connector-tools';

/** A question is one turn for whoever watches, however often the model is asked. */
const TURN = 1;

/**
 * Shows an answer in the windows while it arrives. When the model can call tools, a call is held
 * back: it is nothing for the user to read.
 */
export function showAnswer(scopeId: string, canCallTools: boolean): (message: string) => void {
  const begin = () => agentActivity.emit(scopeId, { type: 'turn_start', turn: TURN });
  let held = '';
  let isShown = !canCallTools;
  let hasBegun = false;
  begin();
  return (message) => {
    const progress = readChunkProgress(message);
    // A model that thinks sends empty pieces.
    if (!progress?.chunk) return;
    const { chunk, chars } = progress;
    if (hasBegun && chars === chunk.length) {
      // Another model took over, and its answer begins anew.
      begin();
      held = '';
      isShown = !canCallTools;
    }
    hasBegun = true;
    if (!isShown) {
      held += chunk;
      isShown = !mayBecomeToolCall(held);
      if (isShown) agentActivity.modelText(scopeId, TURN, held, chars);
    } else {
      agentActivity.modelText(scopeId, TURN, chunk, chars);
    }
  };
}
