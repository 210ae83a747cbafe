import { messageOf } from '#shared/errors';
import { IPC_EVENTS } from '#shared/channels';
import type { TaskRefineState } from '#shared/records/chat-coding';

import { eventBus } from '../../core/event-bus';
import { createLogger } from '../../core/logger';
import { keepAnswer, latestRequest } from './chat-history';
import type { AgentInstruction } from './request';
import { runVibeSession } from './vibe-session';
import { createVibeStream, type VibeStream } from './vibe-stream';

const log = createLogger('vibe-agentic-service');

interface Session {
  readonly controller: AbortController;
  readonly ended: Promise<void>;
  readonly latest: VibeStream['latest'];
}

/** By the id of the task. */
const sessions = new Map<string, Session>();

/** Chats in which the coding agent works in the folder of a task. */
export const vibeAgenticService = {
  /**
   * Starts on a request unless one is worked on already. It returns at once: the windows hear of the
   * rest, and the chat keeps the answer.
   */
  run(taskId: string, request: AgentInstruction): TaskRefineState {
    const asked = latestRequest(taskId) ?? request.instruction;
    const stream = createVibeStream(taskId, (state) => {
      try {
        keepAnswer(asked, state);
      } catch (error) {
        log.error('The answer of an agent is lost', { taskId, error: messageOf(error) });
      }
    });
    if (sessions.has(taskId)) {
      return stream.emit(
        'running',
        'Already working on this task.',
        'status',
        'The session you started is still running. Its progress continues to stream here; there is nothing to retry.',
        { currentPhase: 'Coding', progress: 50 },
      );
    }
    const first = stream.emit(
      'running',
      'Starting standalone coding session.',
      'status',
      'The agent will continue streaming here.',
      { currentPhase: 'Starting', progress: 3 },
    );
    const controller = new AbortController();
    const ended = runVibeSession(taskId, request, stream, controller).then((ending) => {
      // Whoever hears of the end may send the next request at once.
      sessions.delete(taskId);
      stream.emit(...ending);
    });
    sessions.set(taskId, { controller, ended, latest: stream.latest });
    return first;
  },

  /** Says once more how the task's session gets on, for a window that has just opened. */
  tellAgain(taskId: string): void {
    const state = sessions.get(taskId)?.latest();
    if (state) eventBus.publish(IPC_EVENTS.taskRefine, state);
  },

  /** Ends all sessions. Their chats keep what was done so far. */
  async stop(): Promise<void> {
    const running = [...sessions.values()];
    for (const { controller } of running) controller.abort();
    await Promise.all(running.map(({ ended }) => ended));
  },
};

/** Ends the task's session. When none runs, nothing happens, to the next one neither. */
export function cancelVibeSession(taskId: string): void {
  sessions.get(taskId)?.controller.abort();
}
