/*
 * Binds the channels on which the screens ask something of their window's frame or of the shell
 * integration to the code that does it. Two tables pair a channel with a function, and
 * `registerWindowHandlers` passes the pairs to `answerDirectly` under one failure code per table.
 * Minimize, maximize and close act on the window that sent the command, while icon and chrome
 * changes reach all windows. A command fails by throwing.
 */
import { IPC, type CommandChannel } from '#shared/channels';

import type { DesktopWindow } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { shellIntegration } from '../shell-integration/shell-integration';
import { answerDirectly, fieldsOf } from './direct-command';
import { applyTitleBarChrome } from './title-bar';
import { setThemeIcon } from './window-icon';

const logger = createLogger('window');

/** What a window may ask of its own frame. */
const WINDOW_COMMANDS: readonly [
  CommandChannel,
  (payload: unknown, window: DesktopWindow) => void,
][] = [
  [
    IPC.window.updateIcon,
    logged('Could not update window icon', (payload) => {
      // Anything but a string counts as no picture, which `setThemeIcon` refuses by throwing.
      const { dataUrl } = fieldsOf(payload);
      setThemeIcon(typeof dataUrl === 'string' ? dataUrl : '');
    }),
  ],
  [
    IPC.window.updateChrome,
    logged('Could not update window chrome', (payload) =>
      applyTitleBarChrome(fieldsOf(payload)['mode'] === 'light' ? 'light' : 'dark'),
    ),
  ],
  [IPC.window.minimize, (_payload, window) => window.minimize()],
  [
    IPC.window.maximize,
    (_payload, window) => (window.maximized ? window.restore() : window.maximize()),
  ],
  [IPC.window.close, (_payload, window) => window.close()],
];

const SHELL_COMMANDS: readonly [CommandChannel, () => unknown][] = [
  [IPC.shell.register, () => shellIntegration.register()],
  [IPC.shell.unregister, () => shellIntegration.unregister()],
  [IPC.shell.status, () => shellIntegration.getStatus()],
];

export function registerWindowHandlers(): void {
  for (const [channel, run] of WINDOW_COMMANDS) {
    answerDirectly(channel, {
      failureCode: 'WINDOW_ERROR',
      run: (payload, { window }) => run(payload, window),
    });
  }
  for (const [channel, run] of SHELL_COMMANDS) {
    // These need neither payload nor window, so `run` is passed on without a wrapper.
    answerDirectly(channel, { failureCode: 'SHELL_ERROR', run });
  }
}

/** Also logs a failure: the screens send these by themselves, and show nobody what came of it. */
function logged(message: string, run: (payload: unknown) => void): (payload: unknown) => void {
  return (payload) => {
    try {
      run(payload);
    } catch (error) {
      logger.error(message, { error });
      // Thrown on so that `answerDirectly` still answers with a failure; without this the sender
      // would be told that all went well.
      throw error;
    }
  };
}
