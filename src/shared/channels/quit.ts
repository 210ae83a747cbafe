import { answeredDirectly, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({
  /** The main window is to show the quit confirmation. */
  quitRequested: notYet(),
  /** The quit confirmation is no longer needed and is closed. */
  quitPromptDismissed: notYet(),
});

/** The quit confirmation shown in the main window. These commands are answered outside the routes. */
export const commands = commandGroup('quit', {
  acknowledge: {},
  respond: {},
});

export const contracts = () => ({
  acknowledge: answeredDirectly<void>(),
  respond: answeredDirectly<void>(),
});
