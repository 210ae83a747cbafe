import { answeredDirectly, commandGroup, eventGroup } from '#shared/commands/declare';
import type { ShellIntegrationStatus } from '#shared/records/shell-integration';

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
  register: answeredDirectly<ShellIntegrationStatus>(),
  unregister: answeredDirectly<ShellIntegrationStatus>(),
  status: answeredDirectly<ShellIntegrationStatus>(),
});
