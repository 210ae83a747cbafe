import type {
  AssistantContextKind,
  AssistantMessage,
  AssistantSession,
  AssistantSessionPage,
} from '#shared/records/assistant';
import { startOf } from '#shared/text/start-of';

import { Id } from '../../core/ids';
import { getDb, getRawDb, now, withTransaction } from '../client';
import { assistantFiles, assistantMessages, assistantSessions } from '../schema/assistant';
import { table, text } from '../table';

export type AssistantSessionPatch = Partial<
  Pick<
    AssistantSession,
    'title' | 'isPinned' | 'projectPath' | 'knowledgeDocumentId' | 'contextKind' | 'contextId'
  >
>;

/** Messages kept of each conversation. */
const ASSISTANT_HISTORY_LIMIT = 200;

/** The title of a conversation until something names it. */
const UNNAMED = 'New Chat';
const TITLE_LENGTH = 45;

const unansweredRuns = table('unanswered_runs', { taskId: text('PRIMARY KEY') });

/** Conversations with the assistant. The one last changed is the active one. */
export const assistantRepo = {
  ensureActiveSession(): AssistantSession {
    const [latest] = getDb().list(assistantSessions, {
      order: ['updatedAt desc', 'rowid desc'],
      limit: 1,
    });
    return latest ?? assistantRepo.createSession();
  },

  getSession: (id: string): AssistantSession | null => getDb().one(assistantSessions, { id }),

  /** A page of 1 to 100 conversations: the pinned ones first, then the last changed. */
  listSessions(limit = 10, offset = 0): AssistantSessionPage {
    const start = Math.max(0, Math.trunc(offset));
    const sessions = getDb().list(assistantSessions, {
      order: ['isPinned desc', 'updatedAt desc', 'rowid desc'],
      limit: Math.min(Math.max(Math.trunc(limit), 1), 100),
      offset: start,
    });
    const total = getDb().count(assistantSessions);
    return { sessions, total, hasMore: start + sessions.length < total };
  },

  createSession(
    title = '',
    projectPath: string | null = null,
    context?: { kind: AssistantContextKind; id: string } | null,
  ): AssistantSession {
    const time = now();
    return getDb().insert(assistantSessions, {
      id: Id.assistantSession(),
      title: title.trim() || UNNAMED,
      isPinned: false,
      projectPath,
      contextKind: context?.kind,
      contextId: context?.id,
      createdAt: time,
      updatedAt: time,
    });
  },

  /** Never replaces a title that the user or a message gave. */
  nameSessionIfUnnamed(id: string, title: string): void {
    const name = shortTitle(title);
    if (!name) return;
    getDb().update(
      assistantSessions,
      { id, title: ['', UNNAMED] },
      { title: name, updatedAt: now() },
    );
  },

  /** Writes what the patch holds and returns the conversation, or null when there is none. */
  updateSession(id: string, { title, ...patch }: AssistantSessionPatch): AssistantSession | null {
    getDb().update(
      assistantSessions,
      { id },
      {
        ...patch,
        title: title === undefined ? undefined : title.trim() || UNNAMED,
        updatedAt: now(),
      },
    );
    return assistantRepo.getSession(id);
  },

  /** Deletes the conversation; its messages go with it. */
  deleteSession: (id: string): void => void getDb().delete(assistantSessions, { id }),

  /** Oldest first. */
  listMessages: (sessionId = assistantRepo.ensureActiveSession().id): AssistantMessage[] =>
    getDb().list(assistantMessages, {
      where: { sessionId },
      order: ['createdAt asc', 'rowid asc'],
    }),

  /** The messages of the active conversation. */
  list: (): AssistantMessage[] => assistantRepo.listMessages(),

  /** Adds a message. The user's first one names the conversation, and the oldest make room. */
  add: (
    role: AssistantMessage['role'],
    content: string,
    sessionId = assistantRepo.ensureActiveSession().id,
    taskId: string | null = null,
  ): AssistantMessage =>
    withTransaction(() => {
      const createdAt = now();
      const message = getDb().insert(assistantMessages, {
        id: Id.assistantMessage(),
        sessionId,
        role,
        content,
        taskId,
        createdAt,
      });
      if (role === 'user') assistantRepo.nameSessionIfUnnamed(sessionId, content);
      getDb().update(assistantSessions, { id: sessionId }, { updatedAt: createdAt });
      getRawDb()
        .prepare(
          `DELETE FROM assistant_messages WHERE session_id = :sessionId AND id NOT IN (
             SELECT id FROM assistant_messages WHERE session_id = :sessionId
             ORDER BY created_at DESC, rowid DESC LIMIT :limit)`,
        )
        .run({ sessionId, limit: ASSISTANT_HISTORY_LIMIT });
      return message;
    }),

  /** Keeps what the files of a message say, for the questions after it. */
  addFiles: (messageId: string, content: string): void =>
    void getDb().insert(assistantFiles, { messageId, content }),

  /** What the files of these messages say, by the ids of the messages. */
  filesOf: (messageIds: readonly string[]): ReadonlyMap<string, string> =>
    new Map(
      getDb()
        .list(assistantFiles, { where: { messageId: messageIds } })
        .map(({ messageId, content }) => [messageId, content]),
    ),

  /** Returns the message with its new text, or null when there is none. */
  updateMessage(id: string, content: string): AssistantMessage | null {
    getDb().update(assistantMessages, { id }, { content });
    return getDb().one(assistantMessages, { id });
  },

  /** What a run was asked in a conversation, and the last that it answered there. */
  runMessages(taskId: string): {
    readonly question: AssistantMessage | undefined;
    readonly answer: AssistantMessage | undefined;
  } {
    const messages = getDb().list(assistantMessages, {
      where: { taskId },
      order: ['createdAt desc', 'rowid desc'],
    });
    const latest = (wanted: AssistantMessage['role']) =>
      messages.find(({ role }) => role === wanted);
    return { question: latest('user'), answer: latest('assistant') };
  },

  /** The tasks that were started in a conversation and have not answered there. */
  listUnansweredRuns: (): string[] =>
    getDb()
      .read(
        unansweredRuns,
        `SELECT task_id FROM assistant_messages WHERE task_id IS NOT NULL
         GROUP BY task_id HAVING max(role = 'assistant') = 0`,
      )
      .map(({ taskId }) => taskId),

  /** Empties a conversation; without an id, deletes all of them. */
  clear(sessionId?: string): void {
    getDb().delete(assistantMessages, sessionId === undefined ? {} : { sessionId });
    if (sessionId === undefined) getDb().delete(assistantSessions, {});
  },
};

const shortTitle = (text: string) => startOf(text.trim(), TITLE_LENGTH);
