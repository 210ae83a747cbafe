import { IPC_EVENTS } from '#shared/channels';
import type { AssistantMessage, AssistantSession } from '#shared/records/assistant';

import { eventBus } from '../core/event-bus';
import { assistantRepo } from '../database/repos/assistant-repo';

/** The conversation with this id, or else the one last changed. */
export function openConversation(id: string | null | undefined): AssistantSession {
  if (!id) return assistantRepo.ensureActiveSession();
  const session = assistantRepo.getSession(id);
  if (!session) throw new Error('This conversation was deleted. Start a new chat.');
  return session;
}

/** Stores a message and shows it in every window. */
export function storeMessage(
  sessionId: string,
  role: AssistantMessage['role'],
  content: string,
  taskId?: string | null,
): AssistantMessage {
  return told(assistantRepo.add(role, content, sessionId, taskId));
}

/** Replaces the text of a message. Null stands for a message that is gone. */
export function changeMessage(id: string, content: string): AssistantMessage | null {
  const message = assistantRepo.updateMessage(id, content);
  return message && told(message);
}

function told(message: AssistantMessage): AssistantMessage {
  eventBus.publish(IPC_EVENTS.assistantMessageStored, message);
  return message;
}
