import { IPC } from '#shared/channels';
import { answers } from '#shared/commands/declare';
import type { UpdateState } from '#shared/records/update-state';

/** The application's own update. Each command answers how it stands afterwards. */
export const updateCommands = {
  [IPC.update.check]: answers<UpdateState>(),
  [IPC.update.download]: answers<UpdateState>(),
  [IPC.update.install]: answers<UpdateState>(),
  [IPC.update.state]: answers<UpdateState>(),
};
