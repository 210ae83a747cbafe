import { readChunkProgress } from '#shared/ai/chat';
import { IPC_EVENTS } from '#shared/channels';
import type { StepContext } from '#shared/workflow/step-context';

import { eventBus } from '../../core/event-bus';
import { logAgent } from '../log-agent';
import { activityScope, agentActivity } from './agent-activity';

/** The log tells of a growing answer this often, or after this much more of it. */
const LOG_INTERVAL_MS = 2000;
const LOG_CHARS = 400;

/** Shows the model's answer of one turn while it arrives. */
export function createAgentStreamLogger(
  context: StepContext,
  turn: number,
): (message: string) => void {
  let logged = { at: -Infinity, chars: 0 };
  return (message) => {
    const progress = readChunkProgress(message);
    if (!progress) return;
    const { chunk, chars } = progress;
    eventBus.publish(IPC_EVENTS.vibeStreamChunk, {
      taskId: context.task.id,
      iteration: turn,
      chunk,
    });
    agentActivity.modelText(activityScope(context), turn, chunk, chars);
    const now = Date.now();
    if (now - logged.at < LOG_INTERVAL_MS && chars - logged.chars < LOG_CHARS) return;
    logged = { at: now, chars };
    const title = `Turn ${turn}: receiving model response`;
    logAgent(context, 'model', title, `${chars} chars streamed`);
  };
}
