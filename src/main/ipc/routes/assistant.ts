/*
 * Connects the assistant channels to the chat service and to the stored conversations. Chatting,
 * cancelling and rejoining go to the service, while listing and editing mostly go straight to the
 * repository. Clearing or deleting a conversation first stops what still runs in it. An appended
 * message may open and name its conversation and may bring in the result of a run that has already
 * ended.
 */
import { IPC_EVENTS } from '#shared/channels';
import * as channels from '#shared/channels/assistant';
import type { AssistantContextKind } from '#shared/records/assistant';

import { assistantService, cancelAssistantRequest } from '../../assistant/assistant-service';
import { changeMessage, openConversation, storeMessage } from '../../assistant/conversation-log';
import { answerRun } from '../../assistant/run-results';
import { capturePrimaryScreen } from '../../assistant/screen-capture';
import { eventBus } from '../../core/event-bus';
import { assistantRepo } from '../../database/repos/assistant-repo';
import { taskRepo } from '../../database/repos/task-repo';
import { routesFor } from '../handle';

const done = { ok: true } as const;

export const assistantRoutes = routesFor(channels, {
  chat: (question) => assistantService.chat(question),
  cancel: ({ operationId }) => ({ cancelled: cancelAssistantRequest(operationId) }),
  turns: () => assistantService.turns(),
  rejoin: ({ operationId }) => assistantService.rejoin(operationId),
  history: () => assistantRepo.list(),
  clearHistory({ sessionId }) {
    // Stops before clearing, so an answer in progress is not left writing into emptied history.
    // Null becomes undefined, which stands for all conversations.
    assistantService.stopConversation(sessionId ?? undefined);
    assistantRepo.clear(sessionId ?? undefined);
    return done;
  },
  sessionsList: ({ limit, offset }) => assistantRepo.listSessions(limit, offset),
  sessionCreate: ({ title, projectPath, contextKind, contextId }) =>
    assistantRepo.createSession(title, projectPath, contextOf(contextKind, contextId)),
  // The id is split off so that the patch holds only fields to change; a field left out keeps its
  // value, while null clears it.
  sessionUpdate: ({ id, ...patch }) => assistantRepo.updateSession(id, patch),
  sessionDelete({ id }) {
    assistantService.stopConversation(id);
    assistantRepo.deleteSession(id);
    // Published after the deletion, so listeners that look up the conversation no longer find it.
    eventBus.publish(IPC_EVENTS.assistantSessionDeleted, { id });
    return done;
  },
  sessionMessages: ({ sessionId }) => assistantRepo.listMessages(sessionId),
  sessionAppend({ role, content, taskId, title, ...given }) {
    // The id used from here on is the one openConversation returns, and the reply carries it, so
    // the caller can go on in the same conversation.
    const { id: sessionId } = openConversation(given.sessionId);
    if (title) assistantRepo.nameSessionIfUnnamed(sessionId, title);
    // Stored before the run is answered, so the question precedes its result in the conversation.
    const message = storeMessage(sessionId, role, content, taskId);
    // A short run can end before its question is here.
    if (taskId && role === 'user') answerRun(taskRepo.get(taskId));
    return { sessionId, message };
  },
  messageUpdate: ({ id, content }) => changeMessage(id, content),
  captureScreen: capturePrimaryScreen,
});

/**
 * A context needs both halves: app with a1 gives a pair, but app with a missing or empty id gives
 * null.
 */
const contextOf = (kind: AssistantContextKind | null | undefined, id: string | null | undefined) =>
  kind && id ? { kind, id } : null;
