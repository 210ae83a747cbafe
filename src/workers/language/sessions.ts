import { LanguageSession } from './session';

const MAX_SESSIONS = 3;
const SESSION_IDLE_MS = 20 * 60_000;
const IDLE_SWEEP_INTERVAL_MS = 5 * 60_000;

/** By task, the one that was used last at the end. Each takes much memory. */
const sessions = new Map<
  string,
  { readonly session: LanguageSession; readonly lastUsed: number }
>();

setInterval(() => {
  for (const [taskId, { lastUsed }] of sessions) {
    if (Date.now() - lastUsed > SESSION_IDLE_MS) endSession(taskId);
  }
}, IDLE_SWEEP_INTERVAL_MS).unref();

/** The session of a task's workspace. One for a folder that the task has left begins anew. */
export function sessionOf(taskId: string, root: string): LanguageSession {
  let session = existingSession(taskId);
  if (session?.root !== root) {
    endSession(taskId);
    const [oldest] = sessions.keys();
    if (oldest !== undefined && sessions.size >= MAX_SESSIONS) endSession(oldest);
    session = new LanguageSession(root);
  }
  sessions.delete(taskId);
  sessions.set(taskId, { session, lastUsed: Date.now() });
  return session;
}

export function existingSession(taskId: string): LanguageSession | undefined {
  return sessions.get(taskId)?.session;
}

function endSession(taskId: string): void {
  const session = existingSession(taskId);
  sessions.delete(taskId);
  session?.dispose();
}
