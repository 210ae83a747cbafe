/*
 * Builds, for a script file of a task, an object that passes the editor's language questions to
 * the main process. Failed calls are turned into empty answers, so callers need no error handling
 * of their own.
 */
import { inject } from '@angular/core';

import { IPC } from '#shared/channels';

import type { ScriptLanguage } from '../../../../kit/code-editor/script-language';
import { IpcClient } from '../../../../services/ipc-client';

const SCRIPT = /\.(?:tsx?|[cm]?js|jsx)$/i;

/** Answers nothing for files that the main process can't tell about. */
export function scriptLanguages(): (taskId: string, path: string) => ScriptLanguage | undefined {
  // inject works only in an injection context, so scriptLanguages must be called there; the
  // function it returns can be called at any time.
  const ipc = inject(IpcClient);
  const orElse = <Answer>(answer: Promise<Answer>, nothing: Answer) => answer.catch(() => nothing);

  return (taskId, path) => {
    // "src/Main.TS" passes, as case is ignored; "README.md" or an empty task id does not.
    if (!taskId || !SCRIPT.test(path)) return undefined;
    const file = { id: taskId, path };
    return {
      update: async (content) => {
        await ipc.invoke(IPC.lang.update, { ...file, content }).catch(() => undefined);
      },
      completions: (offset) => orElse(ipc.invoke(IPC.lang.completions, { ...file, offset }), []),
      hover: (offset) => orElse(ipc.invoke(IPC.lang.hover, { ...file, offset }), null),
      definition: (offset) => orElse(ipc.invoke(IPC.lang.definition, { ...file, offset }), []),
      diagnostics: () => orElse(ipc.invoke(IPC.lang.diagnostics, file), []),
      close: () => void ipc.invoke(IPC.lang.close, file).catch(() => undefined),
    };
  };
}
