/*
 * Carries the life of a terminal over IPC: create, write, resize, kill. Creation needs only the
 * `id`; the later calls also name the `terminalId` they are meant for.
 */
import { IPC } from '#shared/channels';

import { terminalService } from '../../tasks/terminal-service';
import { handle } from '../handle';

export function registerTerminalRoutes(): void {
  handle(IPC.terminal.create, ({ id }) => terminalService.create(id));
  handle(IPC.terminal.write, ({ id, terminalId, data }) =>
    terminalService.write(id, terminalId, data),
  );
  handle(IPC.terminal.resize, ({ id, terminalId, cols, rows }) =>
    terminalService.resize(id, terminalId, cols, rows),
  );
  handle(IPC.terminal.kill, ({ id, terminalId }) => terminalService.kill(id, terminalId));
}
