/*
 * Connects three commands of the quit prompt to the quit coordinator and to the note of unsaved
 * edits. All share one rule on who may send them. Payloads are read as unknown data: a field of
 * the wrong type becomes an empty text or false instead of an error.
 */
import { IPC } from '#shared/channels';

import type { CommandSender } from '../../desktop/desktop';
import { isTrustedIpcSender } from '../security/page-rules';
import { answerDirectly, fieldsOf } from '../window/direct-command';
import { focusMainWindow, mainWindow } from '../window/main-window';
import { quitCoordinator } from '../window/quit';
import { unsavedEdits } from './unsaved-edits';

const mainWindowOnly = {
  // The main window is looked up at each command, so the rule still holds after that window was
  // replaced.
  accepts: (sender: CommandSender) => sender.window === mainWindow() && isTrustedIpcSender(sender),
  refusal: 'Only the main Orvane window can answer the quit prompt.',
  failureCode: 'WINDOW_ERROR',
};

/** Through these the main window says that it shows the question, and what the user decided. */
export function registerQuitHandlers(): void {
  answerDirectly(IPC.quit.acknowledge, {
    ...mainWindowOnly,
    run(payload) {
      quitCoordinator()?.acknowledge(promptId(payload));
      // While a window refuses to close, the browser keeps it where it is.
      focusMainWindow();
    },
  });
  answerDirectly(IPC.quit.respond, {
    ...mainWindowOnly,
    run(payload) {
      const { quit, dontAskAgain } = fieldsOf(payload);
      // Only a literal true counts as consent, so a missing or odd value means that the app does
      // not quit.
      quitCoordinator()?.answer(promptId(payload), {
        quit: quit === true,
        dontAskAgain: dontAskAgain === true,
      });
    },
  });
  answerDirectly(IPC.quit.holdEdits, {
    ...mainWindowOnly,
    run(payload) {
      const { what } = fieldsOf(payload);
      unsavedEdits.hold(typeof what === 'string' ? what : '');
    },
  });
}

/**
 * An id that is no text becomes an empty one, which is still handed to the coordinator.
 */
function promptId(payload: unknown): string {
  const { id } = fieldsOf(payload);
  return typeof id === 'string' ? id : '';
}
