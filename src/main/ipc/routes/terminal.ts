/*
 * Connects the window to the terminals of a task. Creating one takes the task's id alone; writing,
 * resizing, asking whether it is busy and killing need the terminal's id too.
 */
import * as channels from '#shared/channels/terminal';

import { terminalService } from '../../workspaces/terminal/terminal-service';
import { routesFor } from '../handle';

export const terminalRoutes = routesFor(channels, {
  create: ({ id }) => terminalService.create(id),
  write: ({ id, terminalId, data }) => terminalService.write(id, terminalId, data),
  resize: ({ id, terminalId, cols, rows }) => terminalService.resize(id, terminalId, cols, rows),
  busy: ({ id, terminalId }) => terminalService.isBusy(id, terminalId),
  kill: ({ id, terminalId }) => terminalService.kill(id, terminalId),
});
