/*
 * Serves the chat of a task: refining, the agentic run, the stored history and the memory. The id
 * is split off each request to name the task, and what is left goes to a service. Stored messages
 * come from the task service, while work still going on is told by the agentic service.
 */
import * as channels from '#shared/channels/task-chat';

import { isAtWork } from '../../agents/chat/chat-history';
import { refineService } from '../../agents/chat/refine-service';
import { cancelVibeSession, vibeAgenticService } from '../../agents/chat/vibe-agentic-service';
import { taskService } from '../../task-commands/task-service';

import { routesFor } from '../handle';

export const taskChatRoutes = routesFor(channels, {
  refine: ({ id, ...request }) => refineService.refine(id, request),
  vibeAgentic: ({ id, ...request }) => vibeAgenticService.run(id, request),
  vibeCancel: ({ id }) => {
    cancelVibeSession(id);
    // The result of the cancel is not looked at, so only a throw gives another answer.
    return { ok: true };
  },
  vibeHistory: ({ id }) => {
    // Whoever reads the chat wants to see what is at work in it, which is not stored yet.
    vibeAgenticService.tellAgain(id);
    return taskService.vibeHistory(id).filter((message) => !isAtWork(message));
  },
  vibeSave: ({ id, role, content }) => taskService.vibeSave(id, role, content),
  vibeClear: ({ id }) => taskService.vibeClear(id),
  vibeMemory: ({ id }) => taskService.vibeMemory(id),
  vibeMemoryUpdate: ({ id, memory }) => taskService.vibeMemoryUpdate(id, memory),
  vibeMemoryDelete: ({ id, taskId }) => taskService.vibeMemoryDelete(id, taskId),
});
