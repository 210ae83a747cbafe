import { answeredDirectly, carries, commandGroup, eventGroup } from '#shared/commands/declare';
import type { QuitPromptRequest } from '#shared/quit-prompt';

export const events = eventGroup({
  /** The main window is to show the quit confirmation. */
  quitRequested: carries<QuitPromptRequest>(),
  /** The quit confirmation is no longer needed and is closed. */
  quitPromptDismissed: carries<{ readonly id: string }>(),
});

/**
 * The quit confirmation shown in the main window. These commands are answered outside the routes.
 */
export const commands = commandGroup('quit', {
  acknowledge: {},
  respond: {},
  holdEdits: {},
});

export const contracts = () => ({
  acknowledge: answeredDirectly<void>(),
  respond: answeredDirectly<void>(),
  /** The main window names what has unsaved edits: `{ what }`, empty when nothing has. */
  holdEdits: answeredDirectly<void>(),
});
