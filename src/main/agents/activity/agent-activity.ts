import type { AgentActivityEvent, AgentNews } from '#shared/agent/activity';
import { IPC_EVENTS } from '#shared/channels';
import type { StepContext } from '#shared/workflow/step-context';

import { eventBus } from '../../core/event-bus';

/** Text arrives in many small pieces. The windows get the first at once, then all others joined, this often. */
const FLUSH_MS = 120;
/** A command can write more in that time than any window shows. The end counts. */
const MAX_CHUNK_CHARS = 100_000;

type TextEvent = Extract<AgentActivityEvent, { readonly chunk: string }>;

/** What each stream has gathered since it was last told. */
const gathered = new Map<string, { event?: TextEvent; readonly timer: NodeJS.Timeout }>();

/**
 * Tells the windows live what an agent does. It keeps nothing: who looks later sees what comes
 * later.
 */
export const agentActivity = {
  /** Tells it at once, after all text that came before it. */
  emit(scopeId: string, news: AgentNews): void {
    agentActivity.flush(scopeId);
    publish({ ...news, scopeId, at: new Date().toISOString() });
  },

  /** Tells all text that has come by now. */
  flush(scopeId: string): void {
    const prefix = streamKey(scopeId, '');
    for (const key of gathered.keys()) if (key.startsWith(prefix)) flush(key);
  },

  modelText(scopeId: string, turn: number, chunk: string, chars: number): void {
    const at = new Date().toISOString();
    gather(`model:${turn}`, { type: 'model_delta', scopeId, at, turn, chunk, chars });
  },

  commandOutput(scopeId: string, id: string, chunk: string): void {
    const at = new Date().toISOString();
    gather(`command:${id}`, { type: 'command_output', scopeId, at, id, chunk });
  },
};

/** Where a run shows what its agent does: the scope of its requests. */
export const activityScope = ({ agentRequests, task }: StepContext): string =>
  agentRequests?.scopeId || task.id || 'agent';

const streamKey = (scopeId: string, stream: string) => `${scopeId}\0${stream}`;

function gather(stream: string, event: TextEvent): void {
  if (!event.chunk) return;
  const key = streamKey(event.scopeId, stream);
  const earlier = gathered.get(key);
  if (earlier) {
    const chunk = ((earlier.event?.chunk ?? '') + event.chunk).slice(-MAX_CHUNK_CHARS);
    earlier.event = { ...event, chunk };
  } else {
    publish(event);
    rest(key);
  }
}

function rest(key: string): void {
  const goOn = () => flush(key) && rest(key);
  gathered.set(key, { timer: setTimeout(goOn, FLUSH_MS).unref() });
}

/** Tells what a stream has gathered, if anything. The next piece counts as the first again. */
function flush(key: string): boolean {
  const { timer, event } = gathered.get(key) ?? {};
  clearTimeout(timer);
  gathered.delete(key);
  if (event) publish(event);
  return event !== undefined;
}

function publish(event: AgentActivityEvent): void {
  try {
    eventBus.publish(IPC_EVENTS.agentActivity, event);
  } catch {
    // Nobody's watching may stop the agent.
  }
}
