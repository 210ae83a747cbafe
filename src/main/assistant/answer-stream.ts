import { readChunkProgress } from '#shared/ai/chat';

import { agentActivity } from '../agents/activity/agent-activity';
import { readableLength } from './connector-tools';

/** A question is one turn for whoever watches, however often the model is asked. */
const TURN = 1;

/**
 * Shows an answer in the windows while it arrives. When the model can call tools, a call is held
 * back: it is nothing for the user to read.
 */
export function showAnswer(scopeId: string, canCallTools: boolean): (message: string) => void {
  const begin = () => agentActivity.emit(scopeId, { type: 'turn_start', turn: TURN });
  let text = '';
  let shown = 0;
  begin();
  return (message) => {
    const progress = readChunkProgress(message);
    // A model that thinks sends empty pieces.
    if (!progress?.chunk) return;
    const { chunk, chars } = progress;
    if (text && chars === chunk.length) {
      // Another model took over, and its answer begins anew.
      begin();
      text = '';
      shown = 0;
    }
    text += chunk;
    const end = canCallTools ? readableLength(text, shown) : text.length;
    if (end > shown) agentActivity.modelText(scopeId, TURN, text.slice(shown, end), chars);
    shown = end;
  };
}
