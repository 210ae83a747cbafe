import { answeredDirectly, commandGroup, eventGroup } from '#shared/commands/declare';

export const events = eventGroup({});

/**
 * Operating-system shell integration (context menu, URL scheme, command-line launcher). These
 * commands are answered outside the routes.
 */
export const commands = commandGroup('shell', {
  register: {},
  unregister: {},
  status: {},
});

export const contracts = () => ({
  register: answeredDirectly<void>(),
  unregister: answeredDirectly<void>(),
  status: answeredDirectly<void>(),
});
