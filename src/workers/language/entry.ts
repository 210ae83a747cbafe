/*
 * Serves the editor's language calls in a worker thread by passing them to the session of the
 * task. Updates and questions get it through sessionOf, which is also given the root.
 */
import type { LanguageCalls } from '#shared/worker-calls/language';

import { runThread } from '../runtime/run-thread';
import { existingSession, sessionOf } from './sessions';

runThread<LanguageCalls>({
  update: ({ taskId, root, file, content }) => sessionOf(taskId, root).update(file, content),
  close({ taskId, file }) {
    // Closing has no root to pass on, so it looks for an existing session and answers false when
    // there is none.
    const session = existingSession(taskId);
    session?.close(file);
    return session !== undefined;
  },
  completions: ({ taskId, root, file, offset }) =>
    sessionOf(taskId, root).completions(file, offset),
  hover: ({ taskId, root, file, offset }) => sessionOf(taskId, root).hover(file, offset),
  definition: ({ taskId, root, file, offset }) => sessionOf(taskId, root).definition(file, offset),
  diagnostics: ({ taskId, root, file }) => sessionOf(taskId, root).diagnostics(file),
});
